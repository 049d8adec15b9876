/*
 * Derives the photographer's task list from the state of the orders and adds the open to-dos.
 * Order tasks are not stored: tasksOf tests each order against the steps on every request, and
 * describeTasks groups the result by due day. Completing a task changes the order so that its step
 * no longer applies, which can make the next one due. The reply to that carries a token, which the
 * client sends back to undo the change.
 */
import { isDeepStrictEqual } from 'node:util';
import { orderStatus, statusLabels } from '../../src/bookings/common/ledger-codes.ts';
import type { TaskKind } from '../../src/bookings/tasks/task.ts';
import { addDays } from '../../src/values/days.ts';
import { badRequest, get, type Json, post, Refusal, type Route } from '../core/area.ts';
import { readCode, todayOf } from '../core/read-fields.ts';
import { compareOrders } from './events.ts';
import { deliveryDay, type Ledger, type Ledgers } from './ledger.ts';
import type { Order } from './ledger-records.ts';
import { describeTodo } from './todos.ts';

/**
 * A step is open as long as isDue holds, so done must change the fields that isDue reads, or the
 * task would stay in the list.
 */
interface Step {
  readonly kind: TaskKind;
  readonly label: string;
  readonly isDue: (order: Order, today: string) => boolean;
  readonly dueDate: (order: Order) => string;
  /** What ticking the task off changes in the order. */
  readonly done: (today: string) => Partial<Order>;
}

/** What an order asks of the photographer; each step leads to the next. */
const steps: readonly Step[] = [
  {
    kind: 'shoot',
    label: '拍摄',
    // Shoots show up from their own day on. A booked order dated tomorrow is no task yet.
    isDue: ({ status, date }, today) => status === orderStatus.booked && date !== null && date <= today,
    dueDate: ({ date }) => date ?? '',
    done: () => ({ status: orderStatus.shot }),
  },
  {
    kind: 'retouch',
    label: '修图',
    // Together with the deliver step this splits the shot orders by needs_retouch, so that one is
    // never due for both.
    isDue: ({ status, needs_retouch }) => status === orderStatus.shot && needs_retouch,
    dueDate: deliveryDay,
    done: () => ({ status: orderStatus.retouched }),
  },
  {
    kind: 'deliver',
    label: '交片',
    isDue: ({ status, needs_retouch }) =>
      status === orderStatus.retouched || (status === orderStatus.shot && !needs_retouch),
    dueDate: deliveryDay,
    done: () => ({ status: orderStatus.delivered }),
  },
  {
    kind: 'balance',
    label: '收尾款',
    // Independent of the other steps: a shot order with an open balance gives a retouch or deliver
    // task and this one as well.
    isDue: ({ status, balance, balance_received }) =>
      status !== orderStatus.booked && status !== orderStatus.cancelled && balance > 0 && !balance_received,
    // Without a date the task lands in the group 'none'.
    dueDate: () => '',
    done: (today) => ({ balance_received: true, balance_received_on: today }),
  },
];

/**
 * The fields beside reply serve filtering and sorting. event is text because it is compared with a
 * query parameter.
 */
interface Task {
  readonly kind: string;
  readonly event: string;
  readonly due: string;
  readonly reply: Json;
}

function tasksOf(ledger: Ledger, today: string): Task[] {
  // Orders without an event, and to-dos without an order, get '0', so the filter event=0 selects
  // them.
  const eventOf = (order: Order | undefined) => String(order?.event_id ?? 0);
  // Sorted by shoot first: tasks with the same due time, or without one, keep this order.
  const orders = ledger.data.orders.toSorted(compareOrders);
  const fromOrders = steps.flatMap((step) =>
    orders
      .filter((order) => step.isDue(order, today))
      .map((order) => {
        const { kind, label } = step;
        const due = step.dueDate(order);
        const { booking_id } = order;
        const due_time = kind === 'shoot' ? (order.start_time ?? '') : '';
        const booking = ledger.describeOrder(order);
        const reply = {
          key: `${kind}-${booking_id}`,
          kind,
          label,
          due_date: due,
          due_time,
          booking_id,
          booking,
        };
        // Date and time joined by a space sort correctly as text. A task without a time comes
        // before the timed ones of its day, and one without a date is a lone space and comes first
        // of all.
        return { kind, event: eventOf(order), due: `${due} ${due_time}`, reply };
      }),
  );
  const todos = ledger.data.todos
    .filter((todo) => !todo.done)
    .map((todo) => {
      const described = describeTodo(ledger, todo);
      const { date: due_date, time: due_time } = described;
      const reply = {
        key: `todo-${todo.todo_id}`,
        kind: 'todo',
        label: '待办',
        due_date,
        due_time,
        ...described,
      };
      const event = eventOf(ledger.orders.find(todo.booking_id));
      return { kind: 'todo', event, due: `${due_date} ${due_time}`, reply };
    });
  return [...fromOrders, ...todos].sort((a, b) => (a.due < b.due ? -1 : a.due > b.due ? 1 : 0));
}

function describeTasks(ledger: Ledger, today: string, kind: string, event: string): Json {
  const tasks = tasksOf(ledger, today).filter((task) => event === '' || task.event === event);
  // Filtered apart from tasks, since the counts below cover all kinds even while one kind is
  // selected.
  const shown = tasks.filter((task) => kind === '' || task.kind === kind);
  const soon = addDays(today, 7);
  // The lone space of an undated task is trimmed to an empty text, which the groups test for.
  const day = (task: Task) => task.due.slice(0, 10).trim();
  // Each day fits exactly one group. An empty text sorts before any date, so 'overdue' has to
  // exclude it. With today as day 0, day 7 still belongs to 'soon' and day 8 to 'later'.
  const groups: [string, string, (day: string) => boolean][] = [
    ['overdue', '已逾期', (due) => due !== '' && due < today],
    ['today', '今天', (due) => due === today],
    ['soon', '7 天内', (due) => due > today && due <= soon],
    ['later', '以后', (due) => due > soon],
    ['none', '没有截止', (due) => due === ''],
  ];
  const kinds = [
    ...steps.map((step) => ({ key: step.kind, label: step.label })),
    { key: 'todo', label: '待办' },
  ];
  return {
    groups: groups
      .map(([key, label, holds]) => ({
        key,
        label,
        items: shown.filter((task) => holds(day(task))).map(({ reply }) => reply),
      }))
      .filter((group) => group.items.length > 0),
    kinds,
    counts: Object.fromEntries(
      kinds.map(({ key }) => [key, tasks.filter((task) => task.kind === key).length]),
    ),
    events: ledger.data.events
      .filter((one) => one.archived_at === null)
      .map(({ event_id, title }) => ({ event_id, title })),
  };
}

/**
 * Ticks off one task and returns the token that undo expects.
 */
function complete(ledger: Ledger, body: Json, today: string): Json {
  if (body.kind === 'todo') {
    const todo = ledger.todos.get(body.todo_id);
    todo.done = true;
    return { undo: { kind: 'todo', todo_id: todo.todo_id } };
  }
  const step = steps.find((one) => one.kind === body.kind);
  if (!step) throw badRequest('不认识这种任务，请更新应用后再试。');
  const order = ledger.orders.get(body.booking_id);
  // Read before the change, as undo needs the former status. updated_at is read after it, so that
  // undo can tell whether the order was changed again.
  const { status } = order;
  // Catches a repeated or outdated tap: once a shoot is done the status is no longer booked, so
  // the same request ends here with 409.
  if (!step.isDue(order, today)) throw new Refusal(409, 'task_gone', '这个任务已经不在列表里了。');
  ledger.orders.change(order, step.done(today));
  const { booking_id, updated_at } = order;
  return { undo: { kind: step.kind, booking_id, updated_at, status } };
}

/** Takes a completed task back, unless the order has been changed since. */
function undo(ledger: Ledger, token: Json): Json {
  if (token.kind === 'todo') {
    ledger.todos.get(token.todo_id).done = false;
    return {};
  }
  const order = ledger.orders.get(token.booking_id);
  // Undoing a balance resets only the payment fields and leaves the status alone. The other kinds
  // put back the status from the token.
  const former: Partial<Order> =
    token.kind === 'balance'
      ? { balance_received: false, balance_received_on: null }
      : { status: readCode(token, 'status', statusLabels) };
  // A request can arrive twice: then the order is as it was already.
  if (isDeepStrictEqual({ ...order, ...former }, order)) return {};
  // Comes after the check for a repeat, so a second copy of the same undo gets the empty reply
  // even if the stamp no longer matches.
  if (order.updated_at !== token.updated_at) {
    throw new Refusal(409, 'order_changed', '这一单之后又有修改，请打开单子核对。');
  }
  ledger.orders.change(order, former);
  return {};
}

const path = '/api/app/v1/bookings/tasks';

export const taskRoutes = (ledgers: Ledgers): Route[] => [
  get(path, (call) => {
    // The list and the complete route determine today in the same way, so isDue judges by the same
    // day in both.
    const today = todayOf(call, ledgers.context.now());
    const { query } = call;
    return describeTasks(ledgers.of(call.userId), today, query.get('kind') ?? '', query.get('event') ?? '');
  }),
  post(`${path}/complete`, (call) =>
    complete(ledgers.of(call.userId), call.body, todayOf(call, ledgers.context.now())),
  ),
  post(`${path}/undo`, (call) => undo(ledgers.of(call.userId), call.body)),
];
