/*
 * Turns the entries of one day into rows, grouped by kind in a fixed order rather than sorted by
 * time across kinds. Each kind has a plain function that picks the colour, title, subtitle and tap
 * action, and hands them to one shared row component. `EntryRows` fetches the app scope once and
 * passes it to the functions whose rows open something.
 */
import type { ComponentChildren } from 'preact';
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { joinParts } from '../common/join-parts.ts';
import type { LedgerEvent } from '../common/ledger-event.ts';
import { describeClient, hoursOf, isCancelled, type ListedOrder, shootKind } from '../common/listed-order.ts';
import { dueTime, type ListedTodo } from '../common/listed-todo.ts';
import { BookingStatusTag } from '../common/status-tag.tsx';
import { openCalendarEntry, openShootPlanRoute } from '../frame/entry-routes.ts';
import { openTodoEditorSheet } from '../tasks/todo-editor-sheet.tsx';
import { bookingColour, type CalendarDayEntries, planHours } from './calendar-entries.ts';
import { layerColours } from './calendar-layers.ts';
import type { Appearance, DeliveryDue, PlannedShoot } from './calendar-reply.ts';
import css from './entry-rows.module.css';

interface CalendarEntryRowProps {
  readonly colour: string;
  readonly testId: string;
  readonly title: string;
  /**
   * An empty text leaves the second line out altogether.
   */
  readonly subtitle: string;
  /**
   * Decides the element as well: with it the row is a button, without it a plain block.
   */
  readonly onTap?: () => void;
  /**
   * Changes the look only; a cancelled row can still be tapped.
   */
  readonly cancelled?: boolean;
  readonly trailing?: ComponentChildren;
}

export function CalendarEntryRow(props: CalendarEntryRowProps) {
  const { colour, testId, onTap } = props;
  // Shared by both forms of the row, so that class, colour and test id stay the same whether or
  // not it can be tapped.
  const common = {
    class: `${css.row} ${props.cancelled ? css.cancelled : ''}`,
    style: { background: colour },
    'data-testid': testId,
  };
  const content = (
    <>
      <span class={css.texts}>
        <span class={css.title}>{props.title}</span>
        {props.subtitle && <span class={css.subtitle}>{props.subtitle}</span>}
      </span>
      {props.trailing}
    </>
  );
  if (!onTap) return <div {...common}>{content}</div>;
  return (
    <button type="button" {...common} onClick={onTap}>
      {content}
    </button>
  );
}

/** All entries of a day as rows. */
export function EntryRows({ entries }: { entries: CalendarDayEntries }) {
  // The hook is called here because the row functions are ordinary calls inside `map`, not
  // components with hooks of their own.
  const app = useAppScope();
  return (
    <>
      {entries.events.map((event) => eventRow(app, event))}
      {entries.plans.map((plan) => planRow(app, plan))}
      {entries.todos.map((todo) => todoRow(app, todo))}
      {entries.dues.map((due) => dueRow(app, due))}
      {entries.schedule.map(scheduleRow)}
      {entries.bookings.map((booking) => bookingRow(app, booking))}
    </>
  );
}

export const openEvent = (app: AppScope, { id }: LedgerEvent) =>
  app.openRoute(`/mini-apps/bookings/events/${id}`);

/** No need to wait for the sheet: the calendar loads again once the to-do is saved. */
export const editTodoFromCalendar = (app: AppScope, todo: ListedTodo) => void openTodoEditorSheet(app, todo);

function eventRow(app: AppScope, event: LedgerEvent) {
  const { id } = event;
  return (
    <CalendarEntryRow
      key={`event-${id}`}
      testId={`cal-item-event-${id}`}
      colour={layerColours.events}
      title={event.title}
      subtitle={joinParts('漫展', eventDates(event), event.city)}
      onTap={() => openEvent(app, event)}
    />
  );
}

/**
 * An event from 2026-05-03 to 2026-05-05 gives "5月3日–5月5日"; one that starts and ends on the same
 * day gives "当天".
 */
function eventDates({ startDate, endDate }: LedgerEvent): string {
  if (startDate === endDate) return '当天';
  // A text shorter than a full "YYYY-MM-DD" is shown as it is: cutting "2026-05" into month and
  // day would give "5月0日".
  const short = (day: string) =>
    day.length < 10 ? day : `${Number(day.slice(5, 7))}月${Number(day.slice(8, 10))}日`;
  return `${short(startDate)}–${short(endDate)}`;
}

/**
 * Plans take the colour of the bookings layer. At most the first two characters are named, to keep
 * the subtitle short.
 */
function planRow(app: AppScope, plan: PlannedShoot) {
  const { id, queueName } = plan;
  return (
    <CalendarEntryRow
      key={`plan-${id}`}
      testId={`cal-item-plan-${id}`}
      colour={layerColours.bookings}
      title={plan.title}
      subtitle={joinParts(
        '正片',
        plan.scene,
        planHours(plan),
        plan.characters.slice(0, 2).join('、'),
        queueName && `队列：${queueName}`,
      )}
      onTap={() => openShootPlanRoute(app, plan.path)}
    />
  );
}

function todoRow(app: AppScope, todo: ListedTodo) {
  const { id } = todo;
  return (
    <CalendarEntryRow
      key={`todo-${id}`}
      testId={`cal-item-todo-${id}`}
      colour={layerColours.todos}
      title={todo.title}
      subtitle={joinParts('待办', dueTime(todo))}
      onTap={() => editTodoFromCalendar(app, todo)}
    />
  );
}

/**
 * Date and group together form the key, so two dues on the same day must differ in their group. A
 * tap prefers the event: with `eventId` 7 it opens `events/7` under the bookings path. Without an
 * event it opens the first order, even if the due covers several; with no orders either, the path
 * ends after `bookings/`.
 */
function dueRow(app: AppScope, due: DeliveryDue) {
  const id = `${due.date}-${due.group}`;
  const { eventId, orderIds, count, characters } = due;
  return (
    <CalendarEntryRow
      key={`due-${id}`}
      testId={`cal-item-due-${id}`}
      colour={layerColours.dues}
      title={`交片截止 · ${due.eventTitle || '正片'}`}
      subtitle={joinParts(`${count} 单`, characters.join('、'))}
      onTap={() =>
        app.openRoute(`/mini-apps/bookings/${eventId ? `events/${eventId}` : (orderIds[0] ?? '')}`)
      }
    />
  );
}

/**
 * Takes no app scope, as these rows have no tap action, and can therefore be passed to `map`
 * directly. An empty time is shown as "全天".
 */
function scheduleRow({ id, title, isLive, time, venue, role }: Appearance) {
  return (
    <CalendarEntryRow
      key={`schedule-${id}`}
      testId={`cal-item-schedule-${id}`}
      colour={layerColours.schedule}
      title={isLive ? `【直播】${title}` : title}
      subtitle={joinParts(time || '全天', venue, role, '来自我的卡片')}
    />
  );
}

/**
 * Unlike the other kinds, the colour is worked out from the booking itself, and the status tag
 * follows the texts. A photo count of 0 is passed on as an empty part instead of "0 张".
 */
function bookingRow(app: AppScope, booking: ListedOrder) {
  const { id, photoCount } = booking;
  return (
    <CalendarEntryRow
      key={`booking-${id}`}
      testId={`cal-booking-${id}`}
      colour={bookingColour(booking)}
      cancelled={isCancelled(booking)}
      title={describeClient(booking)}
      subtitle={joinParts(
        shootKind(booking),
        hoursOf(booking),
        booking.eventTitle,
        photoCount > 0 ? `${photoCount} 张` : '',
      )}
      trailing={<BookingStatusTag status={booking.status} />}
      onTap={() => openCalendarEntry(app, booking)}
    />
  );
}
