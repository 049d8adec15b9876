/*
 * Draws one event with its actions, facts and day filter, and its orders grouped by time of day.
 * The root component makes one page state and hands it to the parts, which read its signals and
 * call its methods on taps, so the chosen day and the ticks live there and not in the components.
 * Until there is an event, the load error view fills the page. In bulk mode the rows can be ticked
 * and a bar at the bottom offers the statuses.
 */
import { useEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useFollowingState } from '../../state/use-screen-state.ts';
import { SunSummaryCard } from '../../tools/photo-calendar/sun-summary-card.tsx';
import { ActionPillButton, ChipWrap } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { useBack } from '../../ui/layers/layers.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { MiniAppPageBody, PageTitleRow } from '../../ui/pages/page-frames.tsx';
import { RowBlocks } from '../../ui/pages/row-blocks.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import { eventKinds, orderStatus, statusLabels } from '../common/ledger-codes.ts';
import type { LedgerEvent } from '../common/ledger-event.ts';
import type { ListedOrder } from '../common/listed-order.ts';
import { BookingsNoticeStrip } from '../common/notice-strip.tsx';
import { openShootPlanRoute } from '../frame/entry-routes.ts';
import { openAutoScheduleSheet, sendPlannedTimes } from '../schedule/auto-schedule-sheet.tsx';
import css from './event-page.module.css';
import { BookingEventPageState, timeOfDayBucket, timesOfDay } from './event-page-state.ts';
import { describeEventPlace } from './event-row.tsx';
import { BookingOrderRow, orderHeight } from './order-row.tsx';
import { openSheetExport } from './sheet-export.tsx';

/** One event: its figures, what can be done with it, and its orders by day and time. */
export function BookingEventPage({ eventId }: { eventId: number }) {
  const app = useAppScope();
  const state = useFollowingState(() => new BookingEventPageState(app, eventId));
  // An effect may return nothing but a cleanup function, so void drops the promise. It runs again
  // when the app scope or the event changes.
  useEffect(() => void sendPlannedTimes(app, eventId), [app, eventId]);
  // Leaving the page here would lose the ticks.
  useBack(() => state.leaveBulkMode());
  const event = state.event.value;
  return (
    <MiniAppPageBody
      testId="bk-event"
      onRefresh={() => state.load()}
      bottom={state.bulkMode.value && <BulkBar state={state} />}
    >
      {event ? (
        <>
          <PageTitleRow title={event.title} />
          <EventActions state={state} event={event} />
          <div class={css.notice}>
            <BookingsNoticeStrip />
          </div>
          <EventFacts state={state} event={event} />
          <DayChoice state={state} />
          <EventOrders state={state} />
        </>
      ) : (
        <LoadErrorView message={state.loadError.value} onRetry={state.retry.value} />
      )}
    </MiniAppPageBody>
  );
}

interface PartProps {
  readonly state: BookingEventPageState;
}

/**
 * While a change is running the archive button has no handler, so a second tap cannot send the
 * opposite request. The day filter and the new order's route are read at the tap. Scheduling gets
 * the orders signal itself rather than its present value, so it can read later loads too.
 */
function EventActions({ state, event }: PartProps & { event: LedgerEvent }) {
  const app = useAppScope();
  const { eventId } = state;
  // The button takes back by then what the first tap has done.
  useChangeUnderFinger(state.isArchived.value);
  return (
    <ChipWrap>
      <ActionPillButton
        label="漫展策划"
        primary
        compact
        testId="bk-event-plan"
        onTap={() => openShootPlanRoute(app, `/mini-apps/shoot-plans/event/${eventId}`)}
      />
      <ActionPillButton
        label="编辑漫展"
        compact
        testId="bk-event-edit"
        onTap={() => app.openRoute(`/mini-apps/bookings/events/${eventId}/edit`)}
      />
      <ActionPillButton
        label={state.isArchived.value ? '取消归档' : '归档'}
        compact
        testId="bk-event-archive"
        onTap={state.busy.value ? undefined : () => void state.toggleArchive()}
      />
      <ActionPillButton
        label="导出排单"
        compact
        testId="bk-export"
        onTap={() => void openSheetExport(app, event, state.dayFilter.value)}
      />
      <ActionPillButton
        label="自动排时"
        compact
        testId="bk-auto-schedule"
        onTap={() => void openAutoScheduleSheet(app, event, state.orders, state.dayFilter.value)}
      />
      <ActionPillButton
        label="＋ 新建单"
        primary
        compact
        testId="bk-event-new"
        onTap={() => app.openRoute(state.newOrderRoute.value)}
      />
    </ChipWrap>
  );
}

/**
 * The keys must be names in the event's figures; as const keeps them literal, so the lookup below
 * is type-checked. The order here is the order on the page.
 */
const figures = [
  ['count', '单数'],
  ['photos', '张数'],
  ['shot', '已拍'],
  ['delivered', '已交付'],
] as const;

function EventFacts({ state, event }: PartProps & { event: LedgerEvent }) {
  const { clock } = useAppScope().deps;
  const { city, note } = event;
  // A kind without a label gives an empty text, and the place line is still drawn.
  const kind = eventKinds.get(event.kind) ?? '';
  // This may be "all" or "none", which are no days. The sun card therefore takes it only when it
  // is among the event's dates, and otherwise uses the start day: with "2026-05-03" chosen it
  // shows that day, with "none" the first.
  const day = state.dayFilter.value;
  return (
    <>
      <p class={css.subtitle}>{describeEventPlace(event, clock.now(), kind)}</p>
      <div class={css.figuresBox}>
        <dl class={css.figures}>
          {figures.map(([key, label]) => (
            <div key={key} class={css.figure}>
              <dd>{event.figures[key]}</dd>
              <dt>{label}</dt>
            </div>
          ))}
        </dl>
      </div>
      {note && <p class={css.note}>{note}</p>}
      <SunSummaryCard
        where={city ? { city_name: city } : {}}
        date={state.dates.value.includes(day) ? day : event.startDate}
        class={css.sun}
        testId="bk-sun"
      />
    </>
  );
}

/**
 * The bulk button depends on all orders, not on those shown. It stays when the chosen day is
 * empty, so bulk mode can still be left from here while ticked orders are out of sight.
 */
function DayChoice({ state }: PartProps) {
  const options = state.filterOptions.value;
  return (
    <div class={css.choice}>
      <div class={css.days}>
        {options.length > 1 && (
          <ChoiceChipGroup
            keyPrefix="bk-day"
            label="日期"
            options={options}
            value={state.dayFilter.value}
            onSelect={(filter) => state.setDayFilter(filter)}
          />
        )}
      </div>
      {state.orders.value.length > 0 && (
        <ActionPillButton
          label={state.bulkMode.value ? '取消选择' : '批量处理'}
          compact
          testId="bk-batch"
          onTap={() => state.toggleBulkMode()}
        />
      )}
    </div>
  );
}

function EventOrders({ state }: PartProps) {
  const app = useAppScope();
  const orders = state.shownOrders.value;
  // This covers an event without orders as well as a chosen day without any. The button opens the
  // same route as the one among the actions, so the new order gets the chosen day.
  if (orders.length === 0) {
    return (
      <CardBox fill="var(--fill-quiet)">
        <p class={css.none}>这一天还没有单子。</p>
        <ActionPillButton
          label="新建单"
          primary
          compact
          testId="bk-event-first"
          onTap={() => app.openRoute(state.newOrderRoute.value)}
        />
      </CardBox>
    );
  }
  // Walking the fixed list of times sets the order of the sections, whatever order the rows came
  // in. Each order falls into exactly one time, so the counts add up to the orders shown. Starts
  // of 09:30, 18:00 and none give three sections of one, and the afternoon gets no heading.
  return timesOfDay.map(([time, label]) => {
    const group = orders.filter((order) => timeOfDayBucket(order) === time);
    if (group.length === 0) return null;
    return (
      <section key={time}>
        <h2 class={css.time}>
          {label} {group.length} 单
        </h2>
        <RowBlocks rows={group} rowHeight={orderHeight}>
          {(order) => <EventOrder key={order.id} state={state} order={order} />}
        </RowBlocks>
      </section>
    );
  });
}

/**
 * Outside bulk mode the row gets neither selected nor onSelect. A tick passes the whole order,
 * because the state keeps its status of that moment and later leaves out orders whose status has
 * moved on.
 */
function EventOrder({ state, order }: PartProps & { order: ListedOrder }) {
  const row = { order, withDay: state.mixesDays.value };
  if (!state.bulkMode.value) return <BookingOrderRow {...row} />;
  return (
    <BookingOrderRow
      {...row}
      selected={state.selectedIds.value.has(order.id)}
      onSelect={(selected) => state.setOrderSelected(order, selected)}
    />
  );
}

function BulkBar({ state }: PartProps) {
  // Ticks outlive a change of the day filter, so this can be more than the ticked rows in sight.
  const count = state.selectedIds.value.size;
  // Without ticks, or while a change is running, the status buttons lose their handlers, so the
  // same ticks are not sent twice at once.
  const canSet = count > 0 && !state.busy.value;
  // Cancelling is the one status that is not drawn as primary, and the state asks before it goes
  // ahead. The last button changes no status: it ends bulk mode, which also clears the ticks.
  return (
    <div class={css.bulk} data-testid="bk-batch-bar">
      <p>已选 {count} 单，改为：</p>
      <ChipWrap>
        {[...statusLabels].map(([status, label]) => (
          <ActionPillButton
            key={status}
            label={label}
            compact
            primary={status !== orderStatus.cancelled}
            testId={`bk-set-${status}`}
            onTap={canSet ? () => void state.setStatusForSelection(status) : undefined}
          />
        ))}
        <ActionPillButton label="完成" compact testId="bk-batch-done" onTap={() => state.leaveBulkMode()} />
      </ChipWrap>
    </div>
  );
}
