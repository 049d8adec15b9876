import type { ComponentChildren } from 'preact';
import { type AppScope, useAppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asStringList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { BookingStatusTag } from '../common/status-tag.tsx';
import { isConventionEntry, openCalendarEntry, openShootPlanRoute } from '../frame/entry-routes.ts';
import { openTodoEditorSheet } from '../tasks/todo-editor-sheet.tsx';
import { todoForEditor } from '../tasks/todo-record.ts';
import {
  bookingClientLabel,
  bookingColour,
  bookingTimeRangeText,
  type CalendarDayEntries,
  isCancelled,
  joinParts,
  planTimeRangeText,
} from './calendar-entries.ts';
import { layerColours } from './calendar-layers.ts';
import css from './entry-rows.module.css';

interface CalendarEntryRowProps {
  readonly colour: string;
  readonly testId: string;
  readonly title: string;
  readonly subtitle: string;
  readonly onTap?: () => void;
  readonly cancelled?: boolean;
  readonly trailing?: ComponentChildren;
}

export function CalendarEntryRow(props: CalendarEntryRowProps) {
  const { colour, testId, onTap } = props;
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

/** Everything of a day, one below the other. */
export function EntryRows({ entries }: { entries: CalendarDayEntries }) {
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

export const openEvent = (app: AppScope, event: JsonObject) =>
  app.openRoute(`/mini-apps/bookings/events/${textOrEmpty(event.event_id)}`);

/** The calendar loads again by itself once the to-do is saved. */
export const editTodoFromCalendar = (app: AppScope, todo: JsonObject) =>
  void openTodoEditorSheet(app, todoForEditor(todo));

function eventRow(app: AppScope, event: JsonObject) {
  const id = textOrEmpty(event.event_id);
  return (
    <CalendarEntryRow
      key={`event-${id}`}
      testId={`cal-item-event-${id}`}
      colour={layerColours.events}
      title={textOrEmpty(event.title)}
      subtitle={joinParts('漫展', eventDates(event), textOrEmpty(event.city))}
      onTap={() => openEvent(app, event)}
    />
  );
}

function eventDates(event: JsonObject): string {
  const [start, end] = [textOrEmpty(event.start_date), textOrEmpty(event.end_date)];
  if (start === end) return '当天';
  const short = (day: string) =>
    day.length < 10 ? day : `${Number(day.slice(5, 7))}月${Number(day.slice(8, 10))}日`;
  return `${short(start)}–${short(end)}`;
}

function planRow(app: AppScope, plan: JsonObject) {
  const id = textOrEmpty(plan.plan_id);
  const queue = textOrEmpty(plan.queue_name);
  const characters = asStringList(plan.characters).slice(0, 2).join('、');
  return (
    <CalendarEntryRow
      key={`plan-${id}`}
      testId={`cal-item-plan-${id}`}
      colour={layerColours.bookings}
      title={textOrEmpty(plan.title)}
      subtitle={joinParts(
        '正片',
        textOrEmpty(plan.scene),
        planTimeRangeText(plan),
        characters,
        queue && `队列：${queue}`,
      )}
      onTap={() => openShootPlanRoute(app, textOrEmpty(plan.url))}
    />
  );
}

function todoRow(app: AppScope, todo: JsonObject) {
  const id = textOrEmpty(todo.todo_id);
  return (
    <CalendarEntryRow
      key={`todo-${id}`}
      testId={`cal-item-todo-${id}`}
      colour={layerColours.todos}
      title={textOrEmpty(todo.title)}
      subtitle={joinParts('待办', textOrEmpty(todo.time))}
      onTap={() => editTodoFromCalendar(app, todo)}
    />
  );
}

function dueRow(app: AppScope, due: JsonObject) {
  const id = `${textOrEmpty(due.date)}-${textOrEmpty(due.group)}`;
  const eventId = textOrEmpty(due.event_id);
  const [order = ''] = asStringList(due.booking_ids);
  return (
    <CalendarEntryRow
      key={`due-${id}`}
      testId={`cal-item-due-${id}`}
      colour={layerColours.dues}
      title={`交片截止 · ${textOrEmpty(due.event_title) || '正片'}`}
      subtitle={joinParts(`${jsonIntOrNull(due.count) ?? 0} 单`, asStringList(due.characters).join('、'))}
      onTap={() => app.openRoute(`/mini-apps/bookings/${eventId ? `events/${eventId}` : order}`)}
    />
  );
}

function scheduleRow(item: JsonObject) {
  const id = textOrEmpty(item.id);
  const title = textOrEmpty(item.title);
  return (
    <CalendarEntryRow
      key={`schedule-${id}`}
      testId={`cal-item-schedule-${id}`}
      colour={layerColours.schedule}
      title={item.live === true ? `【直播】${title}` : title}
      subtitle={joinParts(
        textOrEmpty(item.time) || '全天',
        textOrEmpty(item.venue),
        textOrEmpty(item.role),
        '来自我的卡片',
      )}
    />
  );
}

function bookingRow(app: AppScope, booking: JsonObject) {
  const id = textOrEmpty(booking.booking_id);
  const photos = jsonIntOrNull(booking.photo_count) ?? 0;
  return (
    <CalendarEntryRow
      key={`booking-${id}`}
      testId={`cal-booking-${id}`}
      colour={bookingColour(booking)}
      cancelled={isCancelled(booking)}
      title={bookingClientLabel(booking)}
      subtitle={joinParts(
        isConventionEntry(booking) ? '漫展' : '正片',
        bookingTimeRangeText(booking),
        textOrEmpty(booking.event_title),
        photos > 0 ? `${photos} 张` : '',
      )}
      trailing={<BookingStatusTag status={jsonIntOrNull(booking.status) ?? 1} />}
      onTap={() => openCalendarEntry(app, booking)}
    />
  );
}
