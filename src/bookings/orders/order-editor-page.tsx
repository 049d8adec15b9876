/*
 * Loads an order, or starts a new one, into one `BookingEditorState` and draws the editor around
 * it. Until the state is ready there is only the title, the notice strip and the place for a load
 * error; then the form and the bottom bar appear. The sections work on that shared state, while
 * the bar calls its `save`, `deleteOrder` and `leave`. The form and the bar are siblings, so the
 * page owns the ref through which the bar finds a refused field inside the form.
 */
import type { RefObject } from 'preact';
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { mayReplaceInput } from '../../state/form-state.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { DraftRestoreBar } from '../../ui/inputs/form-rows.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { useReturn } from '../../ui/layers/layers.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { BookingsNoticeStrip } from '../common/notice-strip.tsx';
import { openShootPlanRoute, shootPlanPathForBooking } from '../frame/entry-routes.ts';
import { BookingEditorState, type OrderRoute } from './booking-editor-state.ts';
import { ClientSection } from './client-section.tsx';
import { MoneySection } from './money-section.tsx';
import css from './order-editor-page.module.css';
import { PasteCard } from './paste-card.tsx';
import { ProgressSection } from './progress-section.tsx';
import { TimeSection } from './time-section.tsx';

/** The editor of one order, or of a new one. */
export function BookingEditorPage(route: OrderRoute) {
  const app = useAppScope();
  const state = useLoadedState(() => new BookingEditorState(app, route));
  // The page stays mounted below a layer that covers it, so it would go on showing old data. On
  // return `follow` takes over what has changed on the service and keeps what was typed.
  useReturn(() => void state.follow());
  const isReady = state.isReady.value;
  const fields = useRef<HTMLDivElement>(null);
  return (
    <MiniAppPageBody testId="bk-order" bottom={isReady && <BottomBar state={state} fields={fields} />}>
      <PageTitleRow title={state.title.value} />
      {isReady && <PlanButton state={state} />}
      <BookingsNoticeStrip />
      {isReady ? (
        <Form state={state} fields={fields} />
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={undefined} />
      )}
    </MiniAppPageBody>
  );
}

/**
 * `fields` is attached by `Form` and read by `BottomBar`; its `current` is null until the form is
 * mounted.
 */
interface PartProps {
  readonly state: BookingEditorState;
  readonly fields: RefObject<HTMLDivElement | null>;
}

function Form({ state, fields }: PartProps) {
  // The first two sections fill a phone's screen: the others are drawn after the first frame.
  const step = useDrawingSteps(2);
  // At step 0 only time and client are there, at step 1 money joins them, and at step 2 progress.
  // Code that looks for a field of the later sections has to allow for its absence in the first
  // frames.
  return (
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
      {state.isNew && <PasteCard state={state} />}
      {/* Nothing can be typed while the order is saved, which would lack it, or while a pasted message is read. */}
      <div ref={fields} inert={state.busy.value || state.paste.busy.value}>
        <TimeSection state={state} />
        <ClientSection state={state} />
        {step > 0 && <MoneySection state={state} />}
        {step > 1 && <ProgressSection state={state} />}
      </div>
    </>
  );
}

/** A shoot without an event has a plan of its own. */
function PlanButton({ state }: { state: BookingEditorState }) {
  const app = useAppScope();
  const { bookingId } = state;
  // An order that was not saved has no id from which to make the plan's path. The event is read
  // from the form's signal, not from the saved order, so the button goes as soon as an event is
  // picked and returns when it is cleared.
  if (bookingId === undefined || state.form.fields.event_id.value !== undefined) return null;
  return (
    <div class={css.plan}>
      <ActionPillButton
        label="这一单的策划（时段、地点、天气、例图）"
        compact
        testId="bk-booking-plan"
        onTap={() => openShootPlanRoute(app, shootPlanPathForBooking(bookingId))}
      />
    </div>
  );
}

function BottomBar({ state, fields }: PartProps) {
  // Empty while nothing runs. While it is set, neither delete nor save has a tap handler, so the
  // two cannot overlap; the button for going back keeps its own.
  const doing = state.doing.value;
  const remove = async () => {
    const isMeant = await showConfirmDialog({
      message: '删除这一单？参考图会一起删除。',
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'bk-order-delete-ok',
    });
    if (isMeant) await state.deleteOrder();
  };
  const leave = async () => {
    // The page is left only once `mayReplaceInput` has agreed, since leaving would drop what was
    // typed.
    if (await mayReplaceInput(state)) state.leave();
  };
  const save = async () => {
    // The search has to wait for the save, which marks the refused field, and then for a frame, in
    // which that mark reaches the DOM as `aria-invalid`.
    await state.save();
    // The refused field may be out of sight.
    requestAnimationFrame(() => {
      // Takes the first marked field in document order. After a save without refusal, or when the
      // form is gone, there is none and nothing scrolls.
      const refused = fields.current?.querySelector('[aria-invalid]');
      refused?.scrollIntoView({ block: 'center', behavior: 'smooth' });
    });
  };
  return (
    <>
      {/* Above the buttons the error is in sight wherever the form is scrolled to. */}
      <div class={css.error}>
        <InlineMessageBox message={state.errorText.value} />
      </div>
      <div class={css.bar}>
        {!state.isNew && (
          <ActionPillButton
            label="删除"
            danger
            compact
            busy={doing === 'deleting'}
            onTap={doing ? undefined : () => void remove()}
            testId="bk-order-delete"
          />
        )}
        <span class={css.gap} />
        <ActionPillButton label="返回" compact onTap={() => void leave()} />
        <ActionPillButton
          label={doing === 'saving' ? '正在保存…' : '保存'}
          primary
          compact
          onTap={doing || state.paste.busy.value ? undefined : () => void save()}
          testId="bk-order-save"
        />
      </div>
    </>
  );
}
