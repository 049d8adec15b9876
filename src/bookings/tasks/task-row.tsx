import { useComputed } from '@preact/signals';
import { useAppScope } from '../../app-scope.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { formatListedDay } from '../../state/days.ts';
import { formatCentsAsYuan } from '../../state/money.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { bookingClientLabel, joinParts } from '../calendar/calendar-entries.ts';
import { layerColours } from '../calendar/calendar-layers.ts';
import { BookingStatusTag } from '../common/status-tag.tsx';
import type { TaskListState } from './task-list-state.ts';
import css from './task-row.module.css';
import { openTodoEditorSheet } from './todo-editor-sheet.tsx';
import { todoForEditor } from './todo-record.ts';

interface TaskRowProps {
  readonly state: TaskListState;
  readonly task: JsonObject;
  readonly isOverdue: boolean;
}

const dotColours: Readonly<Record<string, string>> = {
  retouch: layerColours.dues,
  deliver: layerColours.dues,
  balance: layerColours.dues,
  todo: layerColours.todos,
};

/** One thing to do: the circle ticks it off, the rest of the row opens it. */
export function TaskRow({ state, task, isOverdue }: TaskRowProps) {
  const app = useAppScope();
  const now = app.deps.clock.now();
  const key = textOrEmpty(task.key);
  const isPending = useComputed(() => state.pendingKeys.value.has(key)).value;
  const isTodo = task.kind === 'todo';
  const label = textOrEmpty(task.label);
  const booking = 'booking' in task && task.booking ? asJsonMap(task.booking) : undefined;
  const title = isTodo ? textOrEmpty(task.title) : bookingClientLabel(booking ?? {});
  const detail = isTodo ? todoDetail(task, booking) : orderDetail(textOrEmpty(task.kind), booking ?? {}, now);
  const open = () => {
    if (isTodo) void openTodoEditorSheet(app, todoForEditor(task));
    else app.openRoute(`/mini-apps/bookings/${jsonIntOrNull(task.booking_id) ?? 0}`);
  };
  return (
    <div class={`${css.row} ${isPending ? css.pending : ''}`} data-testid={`tk-task-${key}`}>
      <button
        type="button"
        class={css.check}
        aria-label={`完成：${label} ${title}`}
        disabled={isPending}
        data-testid={`tk-check-${key}`}
        onClick={() => void state.completeTask(task)}
      >
        <span class={`${css.circle} ${isPending ? css.ticked : ''}`}>
          {isPending && <PathIcon commands={icons.check} size={14} strokeWidth={3} colour="#fff" />}
        </span>
      </button>
      <button type="button" class={css.open} data-testid={`tk-open-${key}`} onClick={open}>
        <span class={css.title}>{title}</span>
        {detail && <span class={css.detail}>{detail}</span>}
        <span class={css.chips}>
          <span class={css.step}>
            <span
              class={css.dot}
              style={{ background: dotColours[textOrEmpty(task.kind)] ?? layerColours.bookings }}
            />
            {label}
          </span>
          <span class={`${css.due} ${isOverdue ? css.overdue : ''}`} data-testid={`tk-due-${key}`}>
            {dueText(task, now)}
          </span>
          {!isTodo && booking && <BookingStatusTag status={jsonIntOrNull(booking.status) ?? 1} />}
        </span>
      </button>
    </div>
  );
}

function todoDetail(task: JsonObject, booking: JsonObject | undefined): string {
  return joinParts(textOrEmpty(task.note), booking ? `关联：${bookingClientLabel(booking)}` : '');
}

function orderDetail(kind: string, booking: JsonObject, now: number): string {
  const day = formatListedDay(textOrEmpty(booking.date), now);
  return joinParts(
    textOrEmpty(booking.event_title) || '正片',
    day && `拍摄 ${withTime(day, booking.start_time)}`,
    kind === 'balance' ? `尾款 ¥${formatCentsAsYuan(booking.balance)}` : '',
  );
}

const duePrefixes: Readonly<Record<string, string>> = { shoot: '拍摄', todo: '截止' };

function dueText(task: JsonObject, now: number): string {
  const day = textOrEmpty(task.due_date);
  if (!day) return '无截止';
  const prefix = duePrefixes[textOrEmpty(task.kind)] ?? '交片截止';
  return `${prefix} ${withTime(formatListedDay(day, now), task.due_time)}`;
}

const withTime = (day: string, time: unknown) => [day, textOrEmpty(time)].filter(Boolean).join(' ');
