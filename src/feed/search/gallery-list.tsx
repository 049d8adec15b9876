/*
 * Draws the gallery's scrolling page from the signals of one `ExampleGalleryState`, and hands
 * taps, pulls and retries back to its methods. The page keeps almost nothing itself: a tap changes
 * the state, the state loads, and the changed signals redraw the tags, the works and the end of
 * the list. The works area shows a skeleton, a failure, an empty view or the grid, while works
 * already found stay visible during the next search.
 */
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { ImageCardGrid } from '../../artwork/pictures/work-grid.tsx';
import { toggleLike } from '../../artwork/reactions.ts';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { useLoadOn } from '../../state/use-load-on.ts';
import { SegmentedChoice } from '../../ui/inputs/choices.tsx';
import { useIsSeen, usePageTitleId } from '../../ui/layers/layers.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { BackToTopOverlay } from '../../ui/pages/back-to-top.tsx';
import { buildLoadStateBody } from '../../ui/pages/load-failures.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import { ignoreTaps } from '../../ui/touch/ignore-taps.ts';
import { feedSorts } from '../feed-query.ts';
import type { ExampleGalleryState } from './example-gallery-state.ts';
import css from './gallery-list.module.css';
import { GuestMoreCard, GuestResultsFade } from './guest-results.tsx';
import {
  ChosenTags,
  CityMissingView,
  RelatedTagsRow,
  RelatedTagsSpace,
  SearchEmptyView,
} from './search-tags.tsx';

/** The works that were found, below the tags and the order of the search. */
export function GalleryList({ state }: { state: ExampleGalleryState }) {
  const scroller = useRef<HTMLDivElement>(null);
  useLoadOn(scroller, state);
  // `reload` passes on the same query object when the choice is unchanged, so the effect below,
  // which compares by identity, leaves the scroll position alone. A keyword without a tag keeps
  // the query too, but changes `missedText`, and the page still goes up to show the notice.
  const query = state.query.value;
  const missedText = state.missedText.value;
  // Another search begins at its top, where it also says that nothing matches.
  useLayoutEffect(() => {
    scroller.current!.scrollTop = 0;
  }, [query, missedText]);
  const isSeen = useIsSeen();
  // Runs each time the page comes into view, for instance on the way back from the settings where
  // a city may have been set. The returned function stops listening for the network once the page
  // is hidden.
  useEffect(() => {
    if (!isSeen) return;
    void state.catchUp();
    return onNetworkBack(() => void state.catchUp());
  }, [state, isSeen]);
  const total = state.total.value;
  return (
    <BackToTopOverlay scroller={scroller}>
      <ScrollArea scrollerRef={scroller} class={css.list} testId="search-list" onRefresh={() => state.load()}>
        <div class={css.heading}>
          <h1 class={css.title} id={usePageTitleId()}>
            例图库
          </h1>
          {total !== undefined && (
            <span class={css.total} data-testid="search-count">
              {total} 张
            </span>
          )}
        </div>
        {/* This element stays in the page, so that screen readers read out a new text in it. */}
        <div role="status">
          {missedText && (
            <div class={css.missed}>
              <NoticeBanner message={missedText} testId="search-missed" />
            </div>
          )}
        </div>
        <Tags state={state} />
        <Results state={state} />
        <End state={state} />
      </ScrollArea>
    </BackToTopOverlay>
  );
}

/** A tag that goes lets its neighbour move under the finger: taps are ignored for a moment. */
const toggleIn = (state: ExampleGalleryState) => (tagId: number) => {
  ignoreTaps();
  void state.applyTagSelection(tagId);
};

function Tags({ state }: { state: ExampleGalleryState }) {
  const { filter, related } = state;
  const tree = filter.tree.value;
  const chosen = filter.mostSpecificTags.value;
  // While new related tags are being asked for, the earlier ones that still fit stay in the row.
  // The empty space stands in only when there are none to show.
  const offered = related.visibleRelatedTags.value;
  const onToggle = toggleIn(state);
  return (
    <>
      {chosen.length > 0 && <ChosenTags tree={tree} tags={chosen} onToggle={onToggle} />}
      {state.canSort.value && (
        <div class={css.sort} data-testid="search-sort">
          <SegmentedChoice
            options={feedSorts}
            value={state.sort.value}
            onSelect={(sort) => void state.changeSort(sort)}
            look="sliding"
            keyPrefix="sort"
            label="排序"
          />
        </div>
      )}
      {offered.length > 0 && <RelatedTagsRow tree={tree} tags={offered} onToggle={onToggle} />}
      {offered.length === 0 && related.isAsking.value && <RelatedTagsSpace />}
    </>
  );
}

function Results({ state }: { state: ExampleGalleryState }) {
  const app = useAppScope();
  const works = state.works.value ?? [];
  const isSearching = state.isSearching.value;
  // Before the first load has begun there are neither items nor an error; that counts as waiting
  // too, or the empty view would show for a moment.
  const isWaiting = isSearching || (!state.items.value && !state.loadError.value);
  if (works.length === 0 && isWaiting) return <Skeleton />;
  // `loading` is false because the skeleton above has already covered waiting without works.
  return buildLoadStateBody({
    isEmpty: works.length === 0,
    loading: false,
    errorText: state.loadError.value,
    emptyView: <NothingFound state={state} />,
    content: (
      <div class={`${css.results} ${isSearching ? css.searching : ''}`}>
        <GuestResultsFade isOn={state.endsForGuests.value}>
          <ImageCardGrid
            works={works}
            onOpen={(index) => void state.openResult(index)}
            onLike={(work) => void toggleLike(app, work, '/search')}
            testId="search-grid"
          />
        </GuestResultsFade>
      </div>
    ),
    onRetry: () => void state.load(),
  });
}

function NothingFound({ state }: { state: ExampleGalleryState }) {
  const app = useAppScope();
  // For guests `lacksCity` is set without asking for a city, so they are sent to sign in, which
  // reloads the list. Signed-in users go to the settings, and `catchUp` loads again when they
  // return.
  if (state.lacksCity.value) {
    return app.isGuest.value ? (
      <CityMissingView button="登录" onTap={() => void app.openGuestLogin()} />
    ) : (
      <CityMissingView button="去设置活动城市" onTap={() => app.openRoute('/settings?section=profile')} />
    );
  }
  return (
    <SearchEmptyView
      tree={state.filter.tree.value}
      tags={state.filter.mostSpecificTags.value}
      onToggle={toggleIn(state)}
    />
  );
}

function End({ state }: { state: ExampleGalleryState }) {
  const { openGuestLogin } = useAppScope();
  if (state.endsForGuests.value) return <GuestMoreCard onSignIn={() => void openGuestLogin()} />;
  if (state.loading.value === 'more') {
    return (
      <div class={css.end}>
        <Spinner size={22} label="正在加载" />
      </div>
    );
  }
  // The closing line needs at least one work, no further page and no error. It also waits while
  // another search runs, as the works shown are then about to be replaced.
  const isWhole = !!state.works.value?.length && !state.hasMore.value && !state.loadError.value;
  return isWhole && !state.isSearching.value ? <p class={css.end}>已经到底了</p> : null;
}

/**
 * Width to height of each placeholder: at 90 px wide, '3 / 4' is 120 px high.
 */
const placeholders = ['3 / 4', '1 / 1', '4 / 5', '2 / 3', '1 / 1', '3 / 4'];

/** Stands where the works will be. */
const Skeleton = () => (
  <div class={css.skeleton} data-testid="search-skeleton" aria-busy="true">
    {placeholders.map((ratio, index) => (
      <span key={index} class={css.placeholder} style={{ aspectRatio: ratio }} />
    ))}
  </div>
);
