/*
 * Lets the user see, search for and clear the place of one existing work. A single
 * `PlacePickerState` holds the chosen place, the search and the status text; the components read
 * its signals and pass taps and typing back to it. Search and chosen place exclude each other on
 * the screen, so a place has to be cleared before another can be picked.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { OutlinedButton, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { AppTextInput, SearchHit } from '../../ui/inputs/text-inputs.tsx';
import { useReturn } from '../../ui/layers/layers.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { ignoreTapsOnGrowth, useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { StatusLine } from '../status-line.tsx';
import type { Work } from '../work.ts';
import type { ImagePlace } from './image-place.ts';
import css from './place-picker-row.module.css';
import { PlacePickerState } from './place-picker-state.ts';

/**
 * Serves both the chosen place and the search hits. Unlike `placeLabel`, it adds the review mark
 * without brackets.
 */
const labelOf = ({ name, isPending }: ImagePlace) => (isPending ? `${name}  审核中` : name);

/** "拍摄地点" of a work: shown, searched for in the city's library, and cleared. */
export function PlacePickerRow({ work }: { work: Work }) {
  const app = useAppScope();
  const state = useLoadedState(
    () => new PlacePickerState(app.api, work, (error) => app.handleApiErrorWithRecovery(error)),
  );
  // The web page for new places, from which the user may come back, can set the place too.
  useReturn(() => void state.load());
  // While this has a value the search is not rendered. Until `isLoaded` is true there is no search
  // either, but an error view whose retry loads the whole state again.
  const chosen = state.chosen.value;
  return (
    <section ref={ignoreTapsOnGrowth} class={css.row} data-testid="edit-place-row">
      <h3 class={css.title}>拍摄地点（非必选）</h3>
      <p class={css.city}>城市：{state.cityName.value || '选择城市'}</p>
      {chosen && (
        <div class={css.chosen}>
          <span class={css.name} data-testid="edit-place-chosen">
            📍 {labelOf(chosen)}
          </span>
          <TopIconButton
            icon={icons.close}
            label="清除拍摄地点"
            testId="edit-place-clear"
            onTap={() => void state.clear()}
          />
        </div>
      )}
      {!state.isLoaded.value && (
        <LoadErrorView message={state.loadError.value} onRetry={() => void state.load()} />
      )}
      {!chosen && state.isLoaded.value && (
        <PlaceSearch
          state={state}
          onNew={() => app.openWebPage('拍摄地点', `/artwork/${encodeURIComponent(work.imageId)}`)}
        />
      )}
      <StatusLine text={state.statusText.value} testId="edit-place-status" />
    </section>
  );
}

/**
 * Rendered only once the state has loaded and no place is chosen, so it goes away as soon as
 * `state.chosen` gets a value. Its retry repeats just the search.
 */
function PlaceSearch({ state, onNew }: { state: PlacePickerState; onNew: () => void }) {
  // Without a value no rows are drawn.
  const found = state.search.found.value;
  const failure = state.search.failure.value;
  useChangeUnderFinger(found);
  return (
    <>
      <AppTextInput
        value={state.keyword}
        onInput={(text) => state.type(text)}
        enterKey="search"
        autocomplete="off"
        label="拍摄地点"
        hint="输入地点关键字，如 会展中心"
        maxLength={40}
        testId="edit-place-input"
      />
      {failure && <LoadErrorView message={failure} onRetry={() => void state.search.search()} />}
      {found?.map((place) => (
        <SearchHit
          key={place.placeId}
          label={labelOf(place)}
          onTap={() => void state.choose(place)}
          testId={`edit-place-${place.placeId}`}
        />
      ))}
      <OutlinedButton label="库里没有？在网页里新建地点" onTap={onNew} />
    </>
  );
}
