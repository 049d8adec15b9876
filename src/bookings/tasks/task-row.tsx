import { useComputed } from '@preact/signals';
import { useAppScope } from '../../app-scope.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { formatListedDay } from '../../values/days.ts';
import { formatCentsAsYuan } from '../../values/money.ts';
import { layerColours } from '../calendar/calendar-layers.ts';
import { joinParts, joinWords } from '../common/join-parts.ts';
import { describeClient, type ListedOrder } from '../common/listed-order.ts';
import type { ListedTodo } from '../common/listed-todo.ts';
import { BookingStatusTag } from '../common/status-tag.tsx';
import type { Task, TaskKind } from './task.ts';
import type { TaskListState } from './task-list-state.ts';
import css from './task-row.module.css';
import { openTodoEditorSheet } from './todo-editor-sheet.tsx';

interface TaskRowProps {
  readonly state: TaskListState;
  readonly task: Task;
  readonly isOverdue: boolean;
}

/**
 * The wide type lets any string be looked up, while `satisfies` makes the compiler demand an entry
 * for each `TaskKind`. `duePrefixes` works the same way.
 */
const dotColours: Readonly<Record<string, string>> = {
  shoot: layerColours.bookings,
  retouch: layerColours.dues,
  deliver: layerColours.dues,
  balance: layerColours.dues,
  todo: layerColours.todos,
} satisfies Record<TaskKind, string>;

/** One thing to do: the circle ticks it off, the rest of the row opens it. */
export function TaskRow({ state, task, isOverdue }: TaskRowProps) {
  const app = useAppScope();
  // One reading serves both the detail and the due text, so the two reckon their days from the
  // same moment.
  const now = app.deps.clock.now();
  const { key, kind, label, order, todo } = task;
  const isPending = useComputed(() => state.pendingKeys.value.has(key)).value;
  const title = todo ? todo.title : describeClient(order ?? nobody);
  const detail = todo ? todoDetail(todo) : orderDetail(kind, order, now);
  const open = () => {
    if (todo) void openTodoEditorSheet(app, todo);
    else app.openRoute(`/mini-apps/bookings/${task.orderId}`);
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
            <span class={css.dot} style={{ background: dotColours[kind] ?? layerColours.bookings }} />
            {label}
          </span>
          <span class={`${css.due} ${isOverdue ? css.overdue : ''}`} data-testid={`tk-due-${key}`}>
            {dueText(task, now)}
          </span>
          {!todo && order && <BookingStatusTag status={order.status} />}
        </span>
      </button>
    </div>
  );
}

/**
 * Stands in when a task comes with neither a to-do nor an order, so that `describeClient` still
 * gets an object.
 */
const nobody = { clientCn: '', character: '' };

const todoDetail = ({ note = '', order }: ListedTodo) =>
  joinParts(note, order ? `关联：${describeClient(order)}` : '');

function orderDetail(kind: string, order: ListedOrder | undefined, now: number): string {
  const day = formatListedDay(order?.date ?? '', now);
  // An order without an event title, or no order at all, reads 正片. The shoot part goes, start time
  // included, when there is no day to show. Only a balance task names the amount, which is kept in
  // cents: 30,000 reads ¥300.
  return joinParts(
    order?.eventTitle || '正片',
    day && `拍摄 ${joinWords(day, order?.startTime ?? '')}`,
    kind === 'balance' ? `尾款 ¥${formatCentsAsYuan(order?.balance)}` : '',
  );
}

const duePrefixes: Readonly<Record<string, string>> = {
  shoot: '拍摄',
  retouch: '交片截止',
  deliver: '交片截止',
  balance: '交片截止',
  todo: '截止',
} satisfies Record<TaskKind, string>;

function dueText({ kind, dueDate, dueTime }: Task, now: number): string {
  // Without a date a time alone is not shown. With one, a to-do reads 截止, then the day, then the
  // time if it has one.
  if (!dueDate) return '无截止';
  return `${duePrefixes[kind] ?? '交片截止'} ${joinWords(formatListedDay(dueDate, now), dueTime)}`;
}
