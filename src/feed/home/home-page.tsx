/*
 * Draws the home page from one `HomeFeedState`, which is made here and handed down in parts to the
 * carousel, the sections and the works. Loading starts when the page is mounted, again on a pull
 * to refresh or a retry, and partly when the network returns. The components below read signals
 * while they draw, so they follow the state without props being passed again. What they show
 * depends on whether the sections have a reply, an error or neither.
 */
import type { ReadonlySignal } from '@preact/signals';
import type { RefObject } from 'preact';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { HomeSearchField } from '../../ui/inputs/text-inputs.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { BackToTopOverlay } from '../../ui/pages/back-to-top.tsx';
import { InfoCard } from '../../ui/pages/cards.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { ArticlesBlock } from './articles-block.tsx';
import { CreatorCard, CreatorInvitation } from './creators.tsx';
import { FeedSection, WorksPlaceholder } from './feed-section.tsx';
import { HighlightCarousel } from './highlight-carousel.tsx';
import { HomeFeedState } from './home-feed-state.ts';
import css from './home-page.module.css';
import { HomeNoticeBar } from './notice-bar.tsx';
import { SectionHeader } from './section-header.tsx';
import type { SectionsState } from './sections-state.ts';
import { type HomeTool, ToolBanners } from './tool-banners.tsx';
import { TopicsRow } from './topics-row.tsx';

interface HomePageProps {
  /** `undefined` until the user's tools are known. */
  readonly tools: ReadonlySignal<readonly HomeTool[] | undefined>;
}

/** The app's first page. */
export function HomePage({ tools }: HomePageProps) {
  const app = useAppScope();
  const state = useScreenState(() => new HomeFeedState(app));
  // In a layout effect, so that the requests go out before the browser draws the page.
  useLayoutEffect(() => void state.load(), [state]);
  const scroller = useRef<HTMLDivElement>(null);
  // `loadMissing` leaves alone what has loaded, so a short loss of network doesn't replace works
  // the user is looking at. What `onNetworkBack` returns is passed on as the effect's cleanup.
  useEffect(() => onNetworkBack(() => state.loadMissing()), [state]);
  const search = (text: string) => {
    const words = text.trim();
    // Text of spaces alone opens the search page without a query. The words are encoded so that
    // characters such as "&" stay part of them: "a&b" becomes "a%26b".
    app.openRoute(words ? `/search?q=${encodeURIComponent(words)}` : '/search');
  };
  return (
    <BackToTopOverlay scroller={scroller}>
      <ScrollArea scrollerRef={scroller} class={css.page} testId="home-list" onRefresh={() => state.load()}>
        <h1 class="for-readers" id={usePageTitleId()}>
          首页
        </h1>
        <div class={css.search}>
          <HomeSearchField value={state.searchText} onSubmit={search} />
        </div>
        <LoadFailure state={state} />
        <div class={css.first}>
          <HighlightCarousel state={state.highlights} />
          <ToolBanners tools={tools.value} />
        </div>
        <Sections state={state.sections} />
        <Feed state={state} scroller={scroller} />
      </ScrollArea>
    </BackToTopOverlay>
  );
}

function LoadFailure({ state }: { state: HomeFeedState }) {
  const { loadError, reply } = state.sections;
  // A reply from an earlier load outweighs a later error: after a failed refresh the old sections
  // stay and no card appears. The retry loads the whole page, not just the sections.
  if (reply.value || !loadError.value) return null;
  return (
    <div class={css.failure}>
      <InfoCard
        title="加载失败"
        body={loadError.value}
        actionLabel="重试"
        onAction={() => void state.load()}
      />
    </div>
  );
}

function Sections({ state }: { state: SectionsState }) {
  const { openRoute } = useAppScope();
  const reply = state.reply.value;
  if (!reply) return null;
  const { articles, creators, featuredTags, notices, tagTree } = reply;
  // Headings, notices and articles are left out when their list is empty, while the invitation
  // appears with any reply. The first creator's card is large only if there are articles too.
  return (
    <>
      {notices.length > 0 && <HomeNoticeBar notices={notices} />}
      {featuredTags.length > 0 && (
        <>
          <SectionHeader title="精选 Tag" action="查看全部" onAction={() => openRoute('/search')} />
          <TopicsRow topics={featuredTags} tagTree={tagTree} />
        </>
      )}
      {creators.length > 0 && <SectionHeader title="推荐创作者" />}
      <div class={css.creators}>
        {creators.map((creator, index) => (
          <CreatorCard key={index} creator={creator} isLarge={index === 0 && articles.length > 0} />
        ))}
      </div>
      <CreatorInvitation />
      {articles.length > 0 && (
        <div class={css.texts}>
          <SectionHeader title="本周热点" action="全部文章" onAction={() => openRoute('/articles')} />
          <ArticlesBlock articles={articles} />
        </div>
      )}
    </>
  );
}

/**
 * The works are drawn once the sections above them have loaded: before that, they would jump under the
 * finger.
 */
function Feed({ state, scroller }: { state: HomeFeedState; scroller: RefObject<HTMLDivElement | null> }) {
  // This check has to come first: `hasAnswer` also turns true when the sections fail, so the next
  // line would draw the works section, with its own error, under the card of `LoadFailure`.
  if (state.hasNothing.value) return null;
  // A failed load of the sections counts as an answer, so works that did load are shown even
  // without them.
  if (state.sections.hasAnswer.value) return <FeedSection tabs={state.tabs} scroller={scroller} />;
  return (
    <div class={css.waiting}>
      <WorksPlaceholder />
    </div>
  );
}
