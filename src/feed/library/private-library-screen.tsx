/*
 * Draws the private library as a scrolling list: a head, then either a notice that the library is
 * locked or the grid of works. One state object holds what was loaded, and a selection object
 * built on top of it holds which works are picked; both are handed to the parts below, which read
 * their signals. Whether a selection exists steers the whole screen: it brings up the action bar,
 * turns a tap on a work from opening into picking, and hides the button that loads more.
 */
import { useEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { ImageCardGrid } from '../../artwork/pictures/work-grid.tsx';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { useLoadedState, useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { useIsSeen, useReturn } from '../../ui/layers/layers.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { BackToTopOverlay } from '../../ui/pages/back-to-top.tsx';
import { buildLoadStateBody } from '../../ui/pages/load-failures.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { LibraryActionBar } from './library-action-bar.tsx';
import { LibraryHead } from './library-head.tsx';
import { LibraryMessageView, MemberButton } from './library-message.tsx';
import { LibrarySelection } from './library-selection.ts';
import { LibraryState } from './library-state.ts';
import css from './private-library-screen.module.css';

/** "私人图库". */
export function PrivateLibraryScreen() {
  const app = useAppScope();
  const state = useLoadedState(() => new LibraryState(app));
  // Built from the state above, so the two hooks have to stay in this order.
  const selection = useScreenState(() => new LibrarySelection(app, state));
  const scroller = useRef<HTMLDivElement>(null);
  const isSeen = useIsSeen();
  useReturn((leftAt) => void state.catchUp(leftAt));
  // The result of onNetworkBack becomes the cleanup of the effect, which runs again when isSeen
  // changes. A screen that is not seen holds no listener and leaves catching up to useReturn.
  useEffect(() => (isSeen ? onNetworkBack(() => void state.catchUp()) : undefined), [state, isSeen]);
  // Only undefined means that nothing is being managed. A selection with no ids in it still counts
  // and keeps the action bar open.
  const isManaging = selection.selectedIds.value !== undefined;
  return (
    <>
      <BackToTopOverlay scroller={scroller} bottomInset={isManaging ? 0 : undefined}>
        <ScrollArea
          scrollerRef={scroller}
          class={`${css.list} ${isManaging ? css.aboveBar : ''}`}
          testId="library-list"
          onRefresh={() => state.load()}
        >
          <LibraryHead state={state} selection={selection} />
          {state.isLocked.value ? (
            <Locked endText={state.endText.value} />
          ) : (
            <Works state={state} selection={selection} />
          )}
        </ScrollArea>
      </BackToTopOverlay>
      {isManaging && <LibraryActionBar selection={selection} />}
    </>
  );
}

/**
 * An empty endText falls back to the general sentence about membership.
 */
const Locked = ({ endText }: { endText: string }) => (
  <LibraryMessageView icon={icons.lock} message={endText || '私人图库是高级会员功能'} testId="library-locked">
    <MemberButton label="开通高级会员" testId="library-vip" />
  </LibraryMessageView>
);

/**
 * Works that have not been loaded yet count as an empty list, so the loading, error and empty
 * views are chosen by buildLoadStateBody and not here.
 */
function Works({ state, selection }: { state: LibraryState; selection: LibrarySelection }) {
  const app = useAppScope();
  const works = state.works.value ?? [];
  const tap = (index: number) => {
    // peek reads the selection at the moment of the tap without subscribing to it. Opening passes
    // the whole list with the index, along with the sort order the list was loaded for.
    if (selection.selectedIds.peek()) selection.toggle(works[index]!.imageId);
    else openArtworkFromList(app, works, index, { source: 'library', query: { sort: state.query.peek()! } });
  };
  return (
    <>
      {buildLoadStateBody({
        isEmpty: works.length === 0,
        loading: state.isLoading.value || selection.busy.value,
        errorText: state.loadError.value,
        emptyView: (
          <LibraryMessageView message="还没有图片" testId="library-empty">
            {state.status.value?.canUpload && (
              <ActionPillButton
                label="上传图片至私人图库"
                icon={icons.arrowUp}
                testId="library-upload-empty"
                onTap={() => state.openUpload()}
              />
            )}
          </LibraryMessageView>
        ),
        content: <ImageCardGrid works={works} onOpen={tap} selectedIds={selection.selectedIds} />,
        // Starts the same load as a pull to refresh, not loadNext.
        onRetry: () => void state.load(),
      })}
      {works.length > 0 && state.hasMore.value && !selection.selectedIds.value && (
        <div class={css.more}>
          <OutlinedButton
            label="加载更多"
            busy={state.loading.value === 'more'}
            testId="library-more"
            onTap={() => void state.loadNext()}
          />
        </div>
      )}
    </>
  );
}
