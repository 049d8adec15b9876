/*
 * Shows a bottom sheet that turns one day of an event into a text or a picture. The chosen day and
 * mode live in BookingSheetExportState, and both outputs take them from there. The state fetches
 * the text, which appears here with a copy button, while the picture is left to
 * `showGeneratedImageSheet`. A change of day or mode clears the text, so what can be copied
 * matches the chosen chips.
 */
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { showGeneratedImageSheet } from '../../images/render-sheet.tsx';
import { useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { copyTextWithSnack, InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { formatMonthDayWeekday } from '../../values/days.ts';
import type { LedgerEvent } from '../common/ledger-event.ts';
import { EventsApi } from './events-api.ts';
import css from './sheet-export.module.css';
import { BookingSheetExportState, type SheetMode } from './sheet-export-state.ts';

/** Opens "导出排单" for an event; `day` is chosen when it is one of its dates. */
export async function openSheetExport(
  app: Pick<AppScope, 'api'>,
  event: LedgerEvent,
  day: string,
): Promise<void> {
  // Passed as a factory, so the state is made by the component inside the sheet and not before it.
  // With the dates 2026-05-02 and 2026-05-03, a `day` of "none" starts on 2026-05-02.
  const create = () => new BookingSheetExportState(new EventsApi(app.api), event, day);
  await showStyledBottomSheet(() => <SheetExport create={create} />, { testId: 'bk-export-sheet' });
}

/**
 * A Map keeps its insertion order, so "busy", which is also the state's initial mode, comes first.
 */
const modes: ReadonlyMap<SheetMode, string> = new Map([
  ['busy', '只显示“已约”'],
  ['cn', '显示 CN'],
]);

function SheetExport({ create }: { create: () => BookingSheetExportState }) {
  const app = useAppScope();
  const state = useScreenState(create);
  // Compared with `undefined` below, not tested for truth: an empty text is still a result and
  // gets its paragraph and copy button.
  const text = state.text.value;
  // Reads the signals at the tap, so the picture follows the current choice and needs no text to
  // be made first. For 2026-05-02 the file name ends in that date.
  const openPicture = () =>
    showGeneratedImageSheet(app, {
      title: '排单图',
      renderKind: 'booking-sheet',
      params: { event_id: String(state.eventId), date: state.day.value, mode: state.mode.value },
      fileBase: `tavlo-schedule-${state.day.value}`,
    });
  // The choice of day needs at least two dates; with a single one the state has already chosen it.
  // `busy` marks only the text button, and the picture button does not wait for a text under way.
  return (
    <>
      <h2 class={css.title} id={useLayerTitleId()}>
        导出排单
      </h2>
      <div class={css.notice}>
        <NoticeBanner message="排单图由 Tavlo 生成，只有你自己能取到。" />
      </div>
      {state.dates.length > 1 && (
        <FieldGroup label="哪一天">
          <ChoiceChipGroup
            keyPrefix="bk-sheet-date"
            options={state.dates.map((date) => [date, formatMonthDayWeekday(date)] as const)}
            value={state.day.value}
            onSelect={(day) => state.setDay(day)}
          />
        </FieldGroup>
      )}
      <FieldGroup label="显示方式">
        <ChoiceChipGroup
          keyPrefix="bk-sheet-mode"
          options={modes}
          value={state.mode.value}
          onSelect={(mode) => state.setMode(mode)}
        />
      </FieldGroup>
      <div class={css.buttons}>
        <ActionPillButton
          label="生成文字"
          compact
          fillWidth
          busy={state.busy.value}
          testId="bk-sheet-text"
          onTap={() => void state.generateText()}
        />
        <ActionPillButton
          label="生成排单图"
          primary
          compact
          fillWidth
          testId="bk-sheet-image"
          onTap={() => void openPicture()}
        />
      </div>
      <div class={css.result}>
        <InlineMessageBox message={state.errorText.value} testId="bk-sheet-error" />
        {text !== undefined && (
          <>
            <p class={css.text} data-testid="bk-sheet-textarea">
              {text}
            </p>
            <ActionPillButton
              label="复制文字"
              primary
              compact
              testId="bk-sheet-copy"
              onTap={() => void copyTextWithSnack(app.deps.clipboard, text)}
            />
          </>
        )}
      </div>
    </>
  );
}
