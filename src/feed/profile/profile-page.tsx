/*
 * Puts a profile page together from one ProfileState: the head, the tab bar and the works of the
 * open tab. The state holds the reply, the open tab and the errors as signals, and the components
 * read them while drawing, so a load or a change of tab shows by itself. Until the profile is
 * there, the page shows only its loading or failure view. Taps go back to the state or to the
 * artwork helpers.
 */
import type { RefObject } from 'preact';
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { ImageCardGrid } from '../../artwork/pictures/work-grid.tsx';
import { toggleLike } from '../../artwork/reactions.ts';
import type { Work } from '../../artwork/work.ts';
import { useLoadOn } from '../../state/use-load-on.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { useScreenReturn } from '../../ui/layers/layers.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { BackToTopOverlay } from '../../ui/pages/back-to-top.tsx';
import { buildLoadStateBody } from '../../ui/pages/load-failures.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { MembershipBar } from './membership-bar.tsx';
import { OwnProfileHead } from './own-profile-head.tsx';
import { ProfileHead } from './profile-head.tsx';
import css from './profile-page.module.css';
import type { ProfileRecord } from './profile-record.ts';
import { ProfileState, type ProfileTab } from './profile-state.ts';
import { ProfileTabBar } from './profile-tab-bar.tsx';
import { showTakedownSheet } from './takedown-sheet.tsx';

interface ProfilePageProps {
  /** Whose page it is; the signed-in user's own without it. */
  readonly userId?: number;
  /** The tab that is open at first. */
  readonly tab?: string;
  readonly onScan: () => void;
}

/** A user's page, with their works, favourites and what they have looked at. */
export function ProfilePage({ userId, tab, onScan }: ProfilePageProps) {
  const app = useAppScope();
  const state = useLoadedState(() => new ProfileState(app, userId, tab));
  const scroller = useRef<HTMLDivElement>(null);
  // Works may have been deleted or added on the screen that was left. The state loads again only
  // if the profile is the user's own.
  useScreenReturn(() => void state.comeBack());
  // Without a reply there are two cases: an empty loadError means that the page still loads, and a
  // filled one shows the failure with its retry.
  const profile = state.reply.value;
  // The name of the open tab is the key of TabWorks, so choosing another tab mounts that component
  // anew instead of handing the old one a different list.
  const shown = state.shown.value;
  return (
    <BackToTopOverlay scroller={scroller}>
      <ScrollArea
        scrollerRef={scroller}
        class={css.page}
        testId="profile-list"
        onRefresh={() => state.load()}
      >
        {profile ? (
          <>
            <Head state={state} profile={profile} onScan={onScan} />
            <ProfileTabBar state={state} profile={profile} />
            <div class={css.works}>
              <TabWorks key={shown.name} state={state} tab={shown} scroller={scroller} />
            </div>
          </>
        ) : (
          <div class={css.works}>
            {buildLoadStateBody({
              isEmpty: true,
              loading: !state.loadError.value,
              errorText: state.loadError.value,
              emptyView: null,
              content: null,
              onRetry: state.retry.value,
            })}
          </div>
        )}
      </ScrollArea>
    </BackToTopOverlay>
  );
}

interface HeadProps {
  readonly state: ProfileState;
  readonly profile: ProfileRecord;
  readonly onScan: () => void;
}

function Head({ state, profile, onScan }: HeadProps) {
  // The covers come from the works tab whichever tab is open, so the head keeps its pictures while
  // the user looks at favourites. Before that list has loaded its value is undefined, which gives
  // no covers.
  const covers = state.works.works.value?.filter((work) => work.isDisplayable) ?? [];
  if (!state.isOwnView.value) {
    return <ProfileHead profile={profile} covers={covers} path={state.path} onManage={state.manage} />;
  }
  return (
    <>
      <OwnProfileHead profile={profile} cover={covers[0]} onScan={onScan} />
      <MembershipBar />
    </>
  );
}

interface TabWorksProps {
  readonly state: ProfileState;
  readonly tab: ProfileTab;
  readonly scroller: RefObject<HTMLDivElement | null>;
}

function TabWorks({ state, tab, scroller }: TabWorksProps) {
  const app = useAppScope();
  useLoadOn(scroller, tab);
  const works = tab.works.value ?? [];
  // A work that was taken down can't be opened. It leads to a sheet instead, and the favourite is
  // removed only if that sheet answers with a true value.
  const open = async (work: Work | undefined) => {
    if (!work) return;
    if (!work.takenDown.peek()) {
      // The index counts among the works that aren't taken down, not in the grid: in "c gone e" a
      // tap on e is grid index 2 but opens index 1 of "c e". What is left in from is source and
      // query.
      const { works, index, ...from } = state.openingOf(work);
      openArtworkFromList(app, works, index, from);
    } else if (await showTakedownSheet(state.canUnfavorite)) await state.unfavorite(work);
  };
  return (
    <>
      {buildLoadStateBody({
        isEmpty: works.length === 0,
        loading: tab.isLoading.value,
        errorText: tab.loadError.value,
        emptyView: (
          <p class={css.empty} data-testid="profile-empty">
            {emptyText(tab.name, state.reply.value?.isOwn === true)}
          </p>
        ),
        content: (
          <ImageCardGrid
            works={works}
            onOpen={(index) => void open(works[index])}
            onLike={(work) => void toggleLike(app, work, state.path)}
          />
        ),
        // Loads only the list of the open tab; the profile itself has already arrived.
        onRetry: () => void state.loadList(),
      })}
      {tab.loading.value === 'more' && works.length > 0 && (
        <div class={css.more}>
          <Spinner label="正在加载" late />
        </div>
      )}
    </>
  );
}

/**
 * A tab with any other name, such as "drafts", gets the text about works.
 */
function emptyText(tab: string, isOwn: boolean): string {
  if (tab === 'favorites') return '还没有收藏的作品';
  if (tab === 'history') return '还没有浏览记录';
  return isOwn ? '还没有上传作品' : 'TA 还没有公开的作品';
}
