/*
 * Draws the works of followed people as one scrolling grid with a title above it. The screen keeps
 * one `FollowingFeedState` and reads its signals while rendering, so every load shows up without
 * further wiring. One scroll element is shared by the loader of further pages, the scroll area and
 * the way back to the top.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { ImageCardGrid } from '../../artwork/pictures/work-grid.tsx';
import { toggleLike } from '../../artwork/reactions.ts';
import { useLoadOn } from '../../state/use-load-on.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { FilledButton } from '../../ui/inputs/buttons.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { BackToTopOverlay } from '../../ui/pages/back-to-top.tsx';
import { buildLoadStateBody } from '../../ui/pages/load-failures.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { toQueryParams } from '../feed-query.ts';
import css from './following-feed-screen.module.css';
import { FollowingFeedState, followingFeed } from './following-feed-state.ts';

/** "关注". */
export function FollowingFeedScreen() {
  const app = useAppScope();
  const state = useLoadedState(() => new FollowingFeedState(app));
  const scroller = useRef<HTMLDivElement>(null);
  useLoadOn(scroller, state);
  // The works are undefined before the first load and count as empty here, so the body below also
  // needs the loading flag and the error text to tell waiting, failed and empty apart.
  const works = state.works.value ?? [];
  const isLoading = state.isLoading.value;
  // The index refers to the array that was drawn, so the same array is passed on. Without the
  // limit, the query is just `lang=zh` and `feed=following`.
  const open = (index: number) =>
    openArtworkFromList(app, works, index, { source: 'search', query: toQueryParams(followingFeed, false) });
  return (
    <BackToTopOverlay scroller={scroller}>
      <ScrollArea
        scrollerRef={scroller}
        class={css.list}
        testId="following-list"
        onRefresh={() => state.load()}
      >
        <h1 class={css.title} id={usePageTitleId()}>
          关注
        </h1>
        {buildLoadStateBody({
          isEmpty: works.length === 0,
          loading: isLoading,
          errorText: state.loadError.value,
          emptyView: <Nothing state={state} />,
          content: (
            <ImageCardGrid
              works={works}
              onOpen={open}
              onLike={(work) => void toggleLike(app, work, '/following')}
            />
          ),
          // A retry drops the promise, as the outcome shows in the signals; a refresh hands it to
          // the scroll area.
          onRetry: () => void state.load(),
        })}
        {isLoading && works.length > 0 && (
          <div class={css.more}>
            <Spinner label="正在加载" late />
          </div>
        )}
      </ScrollArea>
    </BackToTopOverlay>
  );
}

/**
 * An empty feed has two reasons. A count of 0 means that the user follows nobody; any other value,
 * even one still undefined, gives the text that those followed have published nothing.
 */
function Nothing({ state }: { state: FollowingFeedState }) {
  const { openRoute } = useAppScope();
  return (
    <div class={css.empty} data-testid="following-empty">
      <PathIcon commands={icons.people} size={48} />
      <p class={css.emptyText}>
        {state.followingCount.value === 0 ? '还没有关注任何人' : '关注的人还没有发布作品'}
      </p>
      <FilledButton label="去搜索页看看" testId="following-go" onTap={() => openRoute('/search')} />
    </div>
  );
}
