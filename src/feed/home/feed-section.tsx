/*
 * Shows the tabs of works at the end of the home page: a header with the choice of tab and an
 * action, and the grid of the shown tab below. `FeedTabs` owns the lists and the choice, while the
 * components here read its signals and call back into it. A tap on a tab goes to `selectTab`,
 * which changes the shown mode and loads that list if needed.
 */
import type { ComponentChildren, RefObject } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { openArtworkFromList } from '../../artwork/open-artwork.ts';
import { ImageCardGrid } from '../../artwork/pictures/work-grid.tsx';
import { toggleLike } from '../../artwork/reactions.ts';
import { useLoadOn } from '../../state/use-load-on.ts';
import { ChoiceGroup } from '../../ui/inputs/choices.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { ListFailed } from '../../ui/pages/load-failures.tsx';
import { toQueryParams } from '../feed-query.ts';
import type { HomeFeedMode } from './feed-modes.ts';
import css from './feed-section.module.css';
import type { FeedTabs } from './feed-tabs.ts';
import { SectionHeader } from './section-header.tsx';

const labels: readonly (readonly [HomeFeedMode, string])[] = [
  ['recommended', '推荐'],
  ['latest', '最新收录'],
  ['following', '关注的人'],
];

interface FeedProps {
  readonly tabs: FeedTabs;
  /**
   * The element that scrolls the whole page; `Works` ties the loading of further works to it.
   */
  readonly scroller: RefObject<HTMLDivElement | null>;
}

/** The works at the end of the page, in tabs. */
export function FeedSection({ tabs, scroller }: FeedProps) {
  const { isGuest, openRoute } = useAppScope();
  // The effective mode, not the selected one: a guest whose selection is still `following` gets
  // the recommended works, as that tab is missing from the choices below.
  const shown = tabs.effectiveFeedMode.value;
  // There is no entry for `following`, so the header gets neither a text nor a handler there.
  const actions: Partial<Record<HomeFeedMode, readonly [string, () => void]>> = {
    recommended: ['换一批', () => void tabs.recommended.reshuffle()],
    latest: ['查看全部', () => openRoute('/search?sort=time')],
  };
  const [action, onAction] = actions[shown] ?? [];
  return (
    <section>
      <SectionHeader
        title="为你推荐"
        trailing={
          <ChoiceGroup
            options={labels.filter(([mode]) => mode !== 'following' || !isGuest.value)}
            value={shown}
            onSelect={(mode) => tabs.selectTab(mode)}
            keyPrefix="home-shelf"
            label="例图"
            class={css.tabs}
            choiceClass={css.tab}
          />
        }
        action={action}
        onAction={onAction}
      />
      <FeedGrid key={shown} mode={shown} tabs={tabs} scroller={scroller} />
    </section>
  );
}

interface TabProps extends FeedProps {
  readonly mode: HomeFeedMode;
}

/**
 * Each part is a component with signals of its own, so that the works aren't redrawn while more are loading.
 */
function FeedGrid(props: TabProps) {
  // The section gives this a key by mode, so a change of tab mounts new parts, and `Works` starts
  // afresh with the list and loading distance of that tab. The spinner is left to the recommended
  // works, the one list that goes on after two pages.
  const { mode, tabs } = props;
  return (
    <div class={css.feed}>
      <InPlaceOfWorks mode={mode} tabs={tabs} />
      <Renewing list={tabs[mode]}>
        <Works {...props} />
      </Renewing>
      {mode === 'recommended' && <LoadingMore list={tabs.recommended} />}
    </div>
  );
}

function InPlaceOfWorks({ mode, tabs }: Pick<TabProps, 'mode' | 'tabs'>) {
  // The order of the checks matters. Loaded works come first, so a failed renewal leaves them on
  // display; an error replaces the placeholder only when there are none.
  const { loadError, works } = tabs[mode];
  if (works.value) return works.value.length === 0 ? <NoWorks mode={mode} /> : null;
  if (!loadError.value) return <WorksPlaceholder />;
  // Selecting the tab again works as a retry, since `selectTab` loads a list that has no items
  // unless a load is under way.
  const retry = () => tabs.selectTab(mode);
  return <ListFailed message={loadError.value} onRetry={retry} />;
}

type AnyWorks = FeedTabs[HomeFeedMode];

/** While another list is on its way, the present one shows paler. */
function Renewing({ list, children }: { list: AnyWorks; children: ComponentChildren }) {
  return <div class={`${css.works} ${list.loading.value === 'list' ? css.renewing : ''}`}>{children}</div>;
}

function LoadingMore({ list }: { list: AnyWorks }) {
  // Only a further page counts here. While a whole list loads, the value is `'list'`, and
  // `Renewing` makes the works paler instead.
  if (list.loading.value !== 'more') return null;
  return (
    <div class={css.more} data-testid="home-feed-loading">
      <Spinner size={22} label="正在加载" />
    </div>
  );
}

function Works({ mode, tabs, scroller }: TabProps) {
  const app = useAppScope();
  const list = tabs[mode];
  // The other tabs end after two pages: the second one loads at once.
  useLoadOn(scroller, list, mode === 'recommended' ? 900 : Number.POSITIVE_INFINITY);
  const works = list.works.value;
  // Comes after the hooks, which must run on every render. `InPlaceOfWorks` fills the room in both
  // cases, not loaded and none found.
  if (!works?.length) return null;
  const open = (index: number) => {
    // Built on the tap, from the seed that the recommended list has at that moment. The latest
    // works send seed 0, the followed ones no seed at all.
    const query = toQueryParams(tabs.queryOf(mode), false);
    openArtworkFromList(app, works, index, { source: 'search', query });
  };
  return (
    <ImageCardGrid
      works={works}
      onOpen={open}
      onLike={(work) => void toggleLike(app, work, '/')}
      testId={`home-grid-${mode}`}
    />
  );
}

/** The room of the first works while they are on their way. */
export const WorksPlaceholder = () => (
  <div class={css.placeholder} aria-hidden="true">
    <i />
    <i />
    <i />
    <i />
  </div>
);

/**
 * Only the followed tab has a text of its own; the other two share the one about a first upload.
 */
function NoWorks({ mode }: { mode: HomeFeedMode }) {
  const [title, line] =
    mode === 'following'
      ? ['还没有关注的人的新作品', '在作者主页点"关注"，他们的新作品会出现在这里']
      : ['还没有例图', '上传第一张例图，开始收集灵感。'];
  return (
    <div class={css.empty}>
      <p class={css.emptyTitle}>{title}</p>
      <p class={css.emptyLine}>{line}</p>
    </div>
  );
}
