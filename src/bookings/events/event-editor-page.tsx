/*
 * Draws the form for a new or an existing event and turns taps into calls on one
 * `EventEditorState`. That state is made from the route and handed down to the fields and the
 * buttons, which read its signals and keep nothing of their own. Typing goes through `change`, and
 * the new value comes back through `typed`. Saving and deleting wait for the state's answer before
 * the page moves to another route, so a failure leaves the user in the form with the message shown
 * there.
 */
import type { ComponentProps } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { pickDayKey } from '../../state/pick-day.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { DraftRestoreBar, FieldGroup, FieldPair, PickerField } from '../../ui/inputs/form-rows.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { useReturn } from '../../ui/layers/layers.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { eventKinds } from '../common/ledger-codes.ts';
import css from './event-editor-page.module.css';
import { EventEditorState, type EventRoute } from './event-editor-state.ts';

/** The editor of one event, or of a new one. */
export function EventEditorPage(route: EventRoute) {
  const app = useAppScope();
  const state = useLoadedState(() => new EventEditorState(app, route));
  // This `useReturn` comes from the layers and takes just a callback; the one in the bookings'
  // common folder also wants a ref to the screen.
  useReturn(() => void state.follow());
  return (
    <MiniAppPageBody testId="bk-event-form">
      <PageTitleRow title={state.eventId === undefined ? '新建漫展' : '编辑漫展'} />
      {!state.isReady.value && <LoadErrorView message={state.loadError.value} onRetry={undefined} />}
      {state.isReady.value && (
        <>
          <ArrivingContent>
            {state.offersDraft && (
              <DraftRestoreBar
                name={state.draftName}
                onRestore={() => state.restoreDraft()}
                onDiscard={() => state.discardDraft()}
              />
            )}
          </ArrivingContent>
          <CardBox>
            {/* While the event is saved nothing can be typed: the form closes without it. */}
            <div inert={state.busy.value}>
              <Fields state={state} />
            </div>
            <div class={css.error}>
              <InlineMessageBox message={state.errorText.value} testId="bk-event-error" />
            </div>
            <Buttons state={state} />
          </CardBox>
        </>
      )}
    </MiniAppPageBody>
  );
}

/**
 * Reads `typed` while rendering, so each change draws the fields again and the pickers start from
 * the days now in the form. The kind is shown as plain text and has no input: it appears for an
 * event that has an id and a kind other than 1, and a code without a label reads "自定义".
 */
function Fields({ state }: { state: EventEditorState }) {
  const { deps } = useAppScope();
  const { kind, start_date, end_date } = state.typed.value;
  const pickStart = async () => {
    // The picker gives nothing usable when no day was chosen, and then the form keeps the day it
    // had. The end is not adjusted here: the state does that in `change`, so a start moved from
    // the 15th to the 20th takes an end on the 15th along.
    const day = await pickDayKey(deps.clock, start_date);
    if (day) state.change('start_date', day);
  };
  const pickEnd = async () => {
    // Unlike the start, the end is picked with the start date as a further argument, so the picker
    // knows the day that the event begins.
    const day = await pickDayKey(deps.clock, end_date, start_date);
    if (day) state.change('end_date', day);
  };
  return (
    <>
      {state.eventId !== undefined && kind !== 1 && (
        <FieldGroup label="种类">
          <p class={css.kind} data-testid="bk-kind-readonly">
            {eventKinds.get(kind) ?? '自定义'}
          </p>
        </FieldGroup>
      )}
      <FieldGroup label="标题">
        <EventInput
          state={state}
          field="title"
          hint="例如：某某漫展 Day1"
          maxLength={80}
          testId="bk-title-input"
        />
      </FieldGroup>
      <FieldPair>
        <FieldGroup label="开始日期">
          <PickerField
            value={start_date}
            placeholder="选择日期"
            icon={icons.calendar}
            faulty={state.isFaulty('start_date')}
            testId="bk-start"
            onTap={() => void pickStart()}
          />
        </FieldGroup>
        <FieldGroup label="结束日期">
          <PickerField
            value={end_date}
            placeholder="选择日期"
            icon={icons.calendar}
            testId="bk-end"
            onTap={() => void pickEnd()}
          />
        </FieldGroup>
      </FieldPair>
      <FieldPair>
        <FieldGroup label="城市">
          <EventInput state={state} field="city" maxLength={40} testId="bk-city" />
        </FieldGroup>
        <FieldGroup label="场馆">
          <EventInput state={state} field="venue" maxLength={80} testId="bk-venue" />
        </FieldGroup>
      </FieldPair>
      <FieldGroup label="备注">
        <EventInput state={state} field="note" lines={3} maxLength={1000} testId="bk-event-note" />
      </FieldGroup>
    </>
  );
}

/**
 * `value` is left out because the input takes it from the state; a caller that passed its own
 * would be overruled. The four names are the text fields, so a date cannot be bound to a text
 * input by mistake.
 */
type EventInputProps = Omit<ComponentProps<typeof AppTextInput>, 'value'> & {
  readonly state: EventEditorState;
  readonly field: 'title' | 'city' | 'venue' | 'note';
};

/**
 * The caller's props are spread first, so the value, the fault mark and `onInput` given here win
 * over them. The text is passed on untouched, with its spaces: trimming it here would make it
 * impossible to type a space before the next word.
 */
const EventInput = ({ state, field, ...input }: EventInputProps) => (
  <AppTextInput
    {...input}
    value={state.typed.value[field]}
    faulty={state.isFaulty(field)}
    onInput={(text) => state.change(field, text)}
  />
);

/**
 * While the state is busy the delete button has no handler and the save button is shown as busy.
 * Cancel keeps working, and leaves without telling the state to discard anything.
 */
function Buttons({ state }: { state: EventEditorState }) {
  const { openRoute } = useAppScope();
  const { eventId } = state;
  const busy = state.busy.value;
  const save = async () => {
    const id = await state.save();
    // `save` gives no id when the event was not saved, and the page then stays with the error in
    // view. A new event saved as 11 opens `/mini-apps/bookings/events/11`, in place of the form,
    // so that going back does not lead to an editor that is done.
    if (id !== undefined) openRoute(`/mini-apps/bookings/events/${id}`, { replace: true });
  };
  const remove = async () => {
    const isMeant = await showConfirmDialog({
      message: '删除这场漫展？里面的单子会变成“正片”，不会被删除。',
      confirmLabel: '删除漫展',
      danger: true,
      confirmTestId: 'bk-event-delete-ok',
    });
    // The order matters: nothing is deleted before the user has agreed, and the route changes only
    // after `deleteEvent` has answered true. The event's own page would have nothing to show any
    // more, so this leads to the bookings page.
    if (isMeant && (await state.deleteEvent())) openRoute('/mini-apps/bookings', { replace: true });
  };
  // Where cancel leads: event 4 goes back to its own page, but a new event has no page yet and
  // goes to the bookings page.
  const back = eventId === undefined ? '/mini-apps/bookings' : `/mini-apps/bookings/events/${eventId}`;
  return (
    <ChipWrap>
      {eventId !== undefined && (
        <ActionPillButton
          label="删除漫展"
          danger
          compact
          testId="bk-event-delete"
          onTap={busy ? undefined : () => void remove()}
        />
      )}
      <ActionPillButton
        label="取消"
        compact
        testId="bk-event-cancel"
        onTap={() => openRoute(back, { replace: true })}
      />
      <ActionPillButton
        label="保存"
        primary
        compact
        busy={busy}
        testId="bk-event-save"
        onTap={() => void save()}
      />
    </ChipWrap>
  );
}
