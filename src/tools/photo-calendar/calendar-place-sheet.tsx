/*
 * Opens a bottom sheet in which the user picks the calendar's place, by searching for a name or by
 * typing coordinates. Both ways end in `onChoose`, which is the sheet's own `close`, so choosing
 * closes the sheet and hands the place to whoever awaits `pickCalendarPlace`. Search results,
 * typed text and the error live in one `CalendarPlaceSheetState`, which the parts of the sheet
 * share.
 */
import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton, Pressable } from '../../ui/inputs/buttons.tsx';
import { FieldGroup, FieldPair } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { ErrorSlot, NoticeBanner } from '../../ui/layers/messages.tsx';
import { SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { PillTag } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import css from './calendar-place-sheet.module.css';
import { CalendarPlaceSheetState } from './calendar-place-sheet-state.ts';
import type { CalendarWhere, FoundSpot, PhotoCalendarApi } from './photo-calendar-api.ts';

type Choose = (where: CalendarWhere) => void;

/** Lets the user choose the calendar's place; nothing when they turn back. */
export const pickCalendarPlace = (api: PhotoCalendarApi): Promise<CalendarWhere | undefined> =>
  showStyledBottomSheet<CalendarWhere>((close) => <CalendarPlaceSheet api={api} onChoose={close} />, {
    testId: 'cal-place-sheet',
  });

function CalendarPlaceSheet({ api, onChoose }: { api: PhotoCalendarApi; onChoose: Choose }) {
  const app = useAppScope();
  const state = useScreenState(() => new CalendarPlaceSheetState(api, handleMiniAppApiError(app)));
  // Only whether the fields are unfolded is kept here. The typed coordinates are in the state, so
  // folding the fields away and back doesn't lose them.
  const [isManual, setManual] = useState(false);
  // `undefined` shows nothing, an empty list shows the notice that suggests coordinates, and a
  // failure hides results and notice alike.
  const found = state.search.found.value;
  const failure = state.search.failure.value;
  // Results are keyed by the whole `where`, because cities and places are numbered apart:
  // `{"city":"7"}` and `{"place":"7"}` must stay two entries.
  return (
    <div class={css.sheet}>
      <SheetTitle text="选择城市或地点" />
      <AppTextInput
        value={state.name}
        onInput={(text) => state.type(text)}
        enterKey="search"
        autocomplete="off"
        label="城市或地点"
        hint="输入城市或站内地点名，如 杭州、西湖"
        testId="cal-search"
      />
      {failure && <LoadErrorView message={failure} onRetry={() => void state.search.search()} />}
      {!failure && found && found.length > 0 && (
        <ul>
          {found.map((spot, index) => (
            <Result key={JSON.stringify(spot.where)} spot={spot} index={index} onChoose={onChoose} />
          ))}
        </ul>
      )}
      {!failure && found?.length === 0 && (
        <NoticeBanner message="没有找到。目前只能搜城市和站内地点库里的地点，也可以手填经纬度。" />
      )}
      <button
        type="button"
        class={css.manual}
        aria-expanded={isManual}
        data-testid="cal-manual"
        onClick={() => setManual(!isManual)}
      >
        手填经纬度
      </button>
      {isManual && <Coordinates state={state} onChoose={onChoose} />}
    </div>
  );
}

/**
 * Hands over only `spot.where`, which is what the calendar asks with. A pending place is marked
 * "审核中" but can be chosen like the others; `index` serves the test id alone.
 */
function Result({ spot, index, onChoose }: { spot: FoundSpot; index: number; onChoose: Choose }) {
  return (
    <li>
      <Pressable class={css.result!} testId={`cal-result-${index}`} onTap={() => onChoose(spot.where)}>
        <PillTag text={spot.isCity ? '城市' : '地点'} fill="var(--ink)" colour="var(--surface)" />
        <span class={css.name}>
          {spot.name}
          {spot.isPending && '（审核中）'}
        </span>
        <span class={css.detail}>{spot.detail}</span>
      </Pressable>
    </li>
  );
}

function Coordinates({ state, onChoose }: { state: CalendarPlaceSheetState; onChoose: Choose }) {
  // Checks the coordinates on the tap, not during typing. If they don't name a point,
  // `readCoordinates` has set the error text shown below the button, and the sheet stays open.
  const use = () => {
    const where = state.readCoordinates();
    if (where) onChoose(where);
  };
  // The fields get the signals that `readCoordinates` reads. Their keyboard must offer a sign,
  // since south and west are negative: -33.87 and 151.21 is a point in the south and east.
  return (
    <div class={css.coordinates}>
      <FieldPair>
        <FieldGroup label="纬度（北纬为正）">
          <AppTextInput value={state.latitude} keyboard="signed" testId="cal-lat" />
        </FieldGroup>
        <FieldGroup label="经度（东经为正）">
          <AppTextInput value={state.longitude} keyboard="signed" testId="cal-lon" />
        </FieldGroup>
      </FieldPair>
      <ActionPillButton label="使用" primary compact testId="cal-manual-use" onTap={use} />
      <ErrorSlot message={state.errorText.value} busy={false} />
    </div>
  );
}
