/*
 * Puts the example gallery together: the list of works, a drawer with the tag filters, a tab at
 * the side that counts the chosen tags, and search suggestions on top. One `ExampleGalleryState`,
 * made from the link and the shared search bar, is handed to all these parts. Taps call its
 * methods, and the parts draw again when the signals they read change.
 */
import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import type { SearchBarState } from '../../state/search-bar-state.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { useBack } from '../../ui/layers/layers.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { FilteredScreen } from '../tag-filter/filter-drawer.tsx';
import { FilterDrawerState } from '../tag-filter/filter-drawer-state.ts';
import { TagFilterPanel } from '../tag-filter/tag-filter-panel.tsx';
import css from './example-gallery-screen.module.css';
import { ExampleGalleryState } from './example-gallery-state.ts';
import { FilterSideTab } from './filter-side-tab.tsx';
import { readGalleryLink } from './gallery-link.ts';
import { GalleryList } from './gallery-list.tsx';
import { SearchSuggestionList } from './search-tags.tsx';

interface ExampleGalleryProps {
  /** The query of the link that opened the page. */
  readonly query: URLSearchParams;
  /**
   * Made outside this screen, so text can be typed or submitted before the gallery state exists.
   */
  readonly searchBar: SearchBarState;
}

/** "例图库". */
export function ExampleGalleryScreen({ query, searchBar }: ExampleGalleryProps) {
  const app = useAppScope();
  const state = useLoadedState(() => new ExampleGalleryState(app, searchBar, readGalleryLink(query)));
  // Passed as a function, so that the drawer state is made once, at the first render, and lasts as
  // long as the screen.
  const [drawer] = useState(() => new FilterDrawerState());
  return (
    <FilteredScreen
      drawer={drawer}
      panel={<Filters state={state} onClose={() => drawer.closeFilterPanel()} />}
    >
      <GalleryList state={state} />
      <FilterSideTab drawer={drawer} count={state.filter.mostSpecificTags.value.length} />
      <Suggestions state={state} />
    </FilteredScreen>
  );
}

function Suggestions({ state }: { state: ExampleGalleryState }) {
  const { found } = state.suggestions;
  // Tells whether there was a list to close, so back is used up only then. `peek` reads the value
  // at the moment of the call without subscribing to it.
  useBack(() => {
    const isOpen = !!found.peek()?.length;
    if (isOpen) state.suggestions.clear();
    return isOpen;
  });
  // Stands before the early return because hooks have to run in the same order at every render. An
  // empty list is passed as undefined, the same as no list.
  useChangeUnderFinger(found.value?.length ? found.value : undefined);
  if (!found.value?.length) return null;
  return (
    <>
      {/* biome-ignore lint/a11y: the tap beside is a shortcut; back does the same. */}
      <div class={css.beside} onClick={() => state.suggestions.clear()} />
      <SearchSuggestionList
        suggestions={found.value}
        onSelect={(match) => void state.selectSuggestion(match)}
      />
    </>
  );
}

/**
 * Connects the filter panel to the gallery state. The handlers don't wait for the searches they
 * start, so the panel can be used while one is running.
 */
function Filters({ state, onClose }: { state: ExampleGalleryState; onClose: () => void }) {
  const { lighting, region } = state.choices.value;
  return (
    <TagFilterPanel
      filter={state.filter}
      lighting={lighting}
      region={region}
      onToggleTag={(tagId) => void state.applyTagSelection(tagId)}
      onClearRoot={(rootId) => void state.clearRoot(rootId)}
      onReset={() => void state.resetFilters()}
      onClose={onClose}
      onLighting={(isOnly) => void state.changeLighting(isOnly)}
      onRegion={(next) => void state.changeRegion(next)}
      onRetry={() => void state.load()}
    />
  );
}
