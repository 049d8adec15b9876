/*
 * Asks for a place in a bottom sheet and resolves with the user's choice. `PlaceSearchState` does
 * the loading, searching and submitting, while the components turn its signals into rows. A known
 * place closes the sheet at once; an outside one is submitted first, and the sheet closes with the
 * place that this creates.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { Pressable, TextButton } from '../../ui/inputs/buttons.tsx';
import { AppTextInput, SearchHit } from '../../ui/inputs/text-inputs.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import type { ImagePlace } from './image-place.ts';
import { placeLabel } from './place-label.ts';
import css from './place-picker-sheet.module.css';
import { type FoundPlace, isKnownPlace, PlaceSearchState } from './place-search-state.ts';
import type { City, OutsidePlace } from './places-api.ts';

/** `null` for "不填地点"; `undefined` when the user closes the sheet. */
export type PlaceChoice = ImagePlace | null | undefined;

/** Lets the user choose a place of that city, or of the one in which they are at work. */
export const showPlacePickerSheet = (city?: City): Promise<PlaceChoice> =>
  showStyledBottomSheet<ImagePlace | null>((close) => <PlacePickerSheet city={city} onClose={close} />, {
    testId: 'sp-place-sheet',
  });

interface PlacePickerProps {
  readonly city?: City;
  /**
   * Takes `null` for the choice of no place, which callers must keep apart from the `undefined` of
   * a closed sheet.
   */
  readonly onClose: (choice: ImagePlace | null) => void;
}

export function PlacePickerSheet({ city, onClose }: PlacePickerProps) {
  const app = useAppScope();
  const state = useLoadedState(
    () => new PlaceSearchState(app.api, city, (error) => app.handleApiErrorWithRecovery(error)),
  );
  return (
    <>
      <SheetTitle text="拍摄地点" />
      <div class={css.body}>
        <PlaceSearch state={state} onClose={onClose} />
      </div>
      <TextButton label="不填地点" onTap={() => onClose(null)} />
    </>
  );
}

/**
 * The order of the checks matters: a failed load comes first, since the reply may then still be
 * `undefined` and would look like a city that is being read.
 */
function PlaceSearch({ state, onClose }: { state: PlaceSearchState } & Pick<PlacePickerProps, 'onClose'>) {
  const found = state.search.found.value;
  const failure = state.search.failure.value;
  // As a hook it has to run before the early returns below, so that each render calls the same
  // hooks in the same order.
  useChangeUnderFinger(found);
  const city = state.reply.value;
  const loadError = state.loadError.value;
  if (loadError) return <LoadErrorView message={loadError} onRetry={() => void state.load()} />;
  // `undefined` means that the reply is still awaited, and the input is shown meanwhile. `null` or
  // a city without a name means that there is none to search in.
  if (city !== undefined && !city?.name)
    return <NoticeBanner message="没有可用的城市。可以在设置里填写活动城市后再选地点。" />;
  // Without a created place the sheet stays open, and the user can try again or choose another.
  const submit = async (place: OutsidePlace) => {
    const created = await state.submit(place);
    if (created) onClose(created);
  };
  return (
    <>
      <NoticeBanner message={city ? `在「${city.name}」的地点库里查找` : '正在读取城市……'} />
      <AppTextInput
        value={state.keyword}
        onInput={(text) => state.type(text)}
        enterKey="search"
        autocomplete="off"
        label="拍摄地点"
        hint="输入地点关键字，如 会展中心"
        testId="sp-place-input"
      />
      {failure && <LoadErrorView message={failure} onRetry={() => void state.search.search()} />}
      <div class={css.hits}>
        {found?.map((place, index) => (
          <PlaceHit
            key={isKnownPlace(place) ? place.placeId : `${place.ref}${place.name}`}
            place={place}
            newIndex={index - (found?.filter(isKnownPlace).length ?? 0)}
            onChoose={onClose}
            onSubmit={state.busy.value ? undefined : (outside) => void submit(outside)}
          />
        ))}
      </div>
    </>
  );
}

/**
 * `newIndex` is the row's index less the number of known places: after three known ones, the row
 * at index 3 gets 0. This counts from 0 only while known places come first in the list.
 */
interface PlaceHitProps {
  readonly place: FoundPlace;
  /** The place's index among those of the outside map. */
  readonly newIndex: number;
  readonly onChoose: (place: ImagePlace) => void;
  /**
   * `undefined` while the state is busy, which leaves outside rows without a tap handler, so that
   * a second tap submits nothing. Known places can still be chosen then.
   */
  readonly onSubmit: ((place: OutsidePlace) => void) | undefined;
}

function PlaceHit({ place, newIndex, onChoose, onSubmit }: PlaceHitProps) {
  if (isKnownPlace(place))
    return (
      <SearchHit
        label={placeLabel(place)}
        testId={`sp-place-${place.placeId}`}
        onTap={() => onChoose(place)}
      />
    );
  // Empty parts are dropped before joining, so no separator is left over: without a district the
  // line starts with the category, and without both only the note about the review remains.
  const details = [place.district, place.categoryLabel, '提交后需要审核'].filter(Boolean).join(' · ');
  return (
    <Pressable
      class={css.outside!}
      testId={`sp-place-new-${newIndex}`}
      onTap={onSubmit && (() => onSubmit(place))}
    >
      <span class={css.name}>{place.name}</span>
      <span class={css.new}>新地点</span>
      <span class={css.details}>{details}</span>
    </Pressable>
  );
}
