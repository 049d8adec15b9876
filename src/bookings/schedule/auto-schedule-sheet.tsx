/*
 * Opens the sheet that spreads an event's orders over time slots and shows the result before it is
 * written. `openAutoScheduleSheet` gathers what the state needs and waits for the sheet. Inside,
 * the state loads the draft and the templates, the steps edit the plan, the run button makes a
 * preview, and applying it closes the sheet with true. Drafts are kept per user and event outside
 * the sheet, so plans not yet saved can be sent without opening it.
 */
import type { ReadonlySignal } from '@preact/signals';
import { useEffect } from 'preact/hooks';
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { perUser } from '../../state/per-session.ts';
import type { SaveState } from '../../state/saving/save-queue.ts';
import { savesEnded } from '../../state/saving/saves-under-way.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { DropDownField, FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { useBack, useLayerTitleId, useReturn } from '../../ui/layers/layers.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { dayKeyYmd, formatMonthDayWeekday } from '../../values/days.ts';
import type { LedgerEvent } from '../common/ledger-event.ts';
import type { ListedOrder } from '../common/listed-order.ts';
import { EventsApi } from '../events/events-api.ts';
import css from './auto-schedule.module.css';
import { AutoScheduleState } from './auto-schedule-state.ts';
import { GuestsStep } from './guests-step.tsx';
import { PreviewSection } from './preview-section.tsx';
import { ScheduleApi } from './schedule-api.ts';
import { ScheduleDrafts } from './schedule-drafts.ts';
import { SlotsStep } from './slots-step.tsx';

/**
 * Outlives the sheet: opening an event again, or sending its plans from elsewhere, finds the same
 * drafts object.
 */
const draftsByEvent = perUser(() => new Map<number, ScheduleDrafts>());

type ScheduleScope = Pick<AppScope, 'api' | 'deps' | 'session'>;

/**
 * Gives the one drafts object of an event. For event 5 the first call makes and stores it, and
 * later calls for the same user get it back.
 */
function draftsOf(app: ScheduleScope, eventId: number): ScheduleDrafts {
  const { api, deps, session } = app;
  const known = draftsByEvent(app);
  // The session in which the drafts are made is remembered, so `isSignedIn` turns false for them
  // once another session has taken its place. `peek` reads without subscribing.
  const mine = session.peek();
  const isSignedIn = () => session.peek() === mine;
  const drafts =
    known.get(eventId) ?? new ScheduleDrafts({ api: new ScheduleApi(api), phone: deps, eventId, isSignedIn });
  known.set(eventId, drafts);
  return drafts;
}

/** Sends plans for the event that could not be saved before, also those of an earlier run of the app. */
export const sendPlannedTimes = (app: ScheduleScope, eventId: number): Promise<void> =>
  draftsOf(app, eventId).flush();

/** Opens "自动排时" for an event and its orders; true when times were written into the orders. */
export async function openAutoScheduleSheet(
  app: ScheduleScope,
  event: LedgerEvent,
  bookings: ReadonlySignal<readonly ListedOrder[]>,
  initialDay: string,
): Promise<boolean> {
  const api = new ScheduleApi(app.api);
  const drafts = draftsOf(app, event.id);
  // Saves of these orders that are still under way are awaited first; fetched earlier, the orders
  // could lack them. Ids and day are read at each call, not at the opening, so an order added
  // since or a passed midnight counts.
  const fetchBookings = async (signal?: AbortSignal) => {
    const ids = bookings.peek().map(({ id }) => id);
    await savesEnded(app.api, 'order', ids);
    const today = dayKeyYmd(app.deps.clock.now());
    return (await new EventsApi(app.api).fetchEvent(event.id, today, signal)).orders;
  };
  const create = () => new AutoScheduleState({ api, drafts, event, bookings, fetchBookings, initialDay });
  const changed = await showStyledBottomSheet<boolean>(
    (close) => <AutoScheduleSheet create={create} close={close} />,
    { testId: 'as-sheet' },
  );
  // Closing without applying gives false or no value; both count as unchanged.
  return changed === true;
}

interface AutoScheduleSheetProps {
  readonly create: () => AutoScheduleState;
  readonly close: (changed: boolean) => void;
}

function AutoScheduleSheet({ create, close }: AutoScheduleSheetProps) {
  const { deps } = useAppScope();
  const state = useScreenState(create);
  const titleId = useLayerTitleId();
  // What `onPaused` returns is the effect's cleanup, so it runs when the sheet goes away or the
  // state changes.
  useEffect(() => {
    void state.loadDraft();
    void state.loadTemplates();
    // The phone may end an app in the background: the plan is saved before.
    return deps.lifecycle.onPaused(() => state.sendDraft());
  }, [state, deps]);
  useReturn(() => void state.comeBack());
  // While times are written into the orders, back does not close the sheet: its opener waits for the result.
  useBack(() => state.running.value === 'apply');
  // The sheet stays open unless `applyPreview` reports success, so the opener hears true only
  // after that.
  const apply = async () => {
    if (await state.applyPreview()) close(true);
  };
  // The close button is blocked during applying for the same reason as back. An event with a
  // single day gets no day choice.
  return (
    <>
      <div class={css.titleRow}>
        <h2 class={css.title} id={titleId}>
          自动排时
        </h2>
        <ActionPillButton
          label="关闭"
          compact
          testId="as-close"
          onTap={state.running.value === 'apply' ? undefined : () => close(false)}
        />
      </div>
      <NoticeBanner message="先排好坑位、勾好每位客人能来的时段，再自动分配。预览确认后才会改单子的时间。" />
      {state.dates.length > 1 && <DayChoice state={state} />}
      <Steps state={state} />
      <RunButton state={state} />
      <PreviewSection state={state} onApply={() => void apply()} />
    </>
  );
}

function DayChoice({ state }: { state: AutoScheduleState }) {
  return (
    <div class={css.day}>
      <FieldGroup label="哪一天">
        <DropDownField
          options={state.dates.map((day) => [day, formatMonthDayWeekday(day)])}
          value={state.selectedDay.value}
          testId="as-date"
          onSelect={(day) => state.changeDay(day)}
        />
      </FieldGroup>
    </div>
  );
}

/**
 * While `loading` is set the steps are not drawn, so no plan can be edited before loading ends.
 * The view shown instead also carries the load error, and its retry repeats both loads of the
 * sheet's effect.
 */
function Steps({ state }: { state: AutoScheduleState }) {
  if (state.loading.value) {
    const retry = () => {
      void state.loadDraft();
      void state.loadTemplates();
    };
    return <LoadErrorView message={state.loadError.value} onRetry={retry} />;
  }
  return (
    <>
      <section class={css.step} data-testid="as-step-slots">
        <h3 class={css.stepTitle}>1. 时段坑位</h3>
        <SlotsStep state={state} />
      </section>
      <section class={css.step} data-testid="as-step-guests">
        <h3 class={css.stepTitle}>2. 客人可接受的时段</h3>
        <GuestsStep plan={state.plan} guests={state.guests.value} />
      </section>
      <SaveLine state={state} />
    </>
  );
}

/**
 * Typed by the save states, so a new state without a text here does not compile. The empty state
 * is left out because `SaveLine` draws nothing for it; `invalid` is added for a plan whose slots
 * must be corrected first.
 */
const saveTexts: Readonly<Record<Exclude<SaveState, ''> | 'invalid', string>> = {
  saving: '正在保存……',
  saved: '已保存到账号',
  failed: '保存没有成功，稍后会再试',
  invalid: '有时段的结束早于开始或互相重叠，改好后自动保存',
};

function SaveLine({ state }: { state: AutoScheduleState }) {
  const save = state.saveState.value;
  if (!save) return null;
  const isBad = save === 'failed' || save === 'invalid';
  return (
    <p class={`${css.save} ${isBad ? css.bad : ''}`} role="status" data-testid={`as-save-${save}`}>
      {saveTexts[save]}
    </p>
  );
}

/**
 * Without `canPreview` the button has no action. `busy` covers the preview run alone; applying
 * does not show here.
 */
function RunButton({ state }: { state: AutoScheduleState }) {
  return (
    <>
      <InlineMessageBox message={state.errorText.value} testId="as-error" />
      <div class={css.run}>
        <ActionPillButton
          label="自动分配"
          primary
          compact
          testId="as-run"
          busy={state.running.value === 'preview'}
          onTap={state.canPreview.value ? () => void state.runPreview() : undefined}
        />
      </div>
    </>
  );
}
