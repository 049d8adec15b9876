import { isDay } from '../../src/values/days.ts';
import { isClockTime } from '../../src/values/hours.ts';
import { badRequest, type Json, post, put, type Route, remove } from '../core/area.ts';
import { readOptional, readText, readTrimmed } from '../core/read-fields.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import { emptyTodo, type Todo, type TodoFields } from './ledger-records.ts';

export function describeTodo(ledger: Ledger, todo: Todo): Json {
  const { todo_id, title, note, due_at, booking_id } = todo;
  const order = ledger.orders.find(booking_id);
  return {
    todo_id,
    title,
    note,
    due_at,
    booking_id,
    date: due_at?.slice(0, 10) ?? '',
    time: due_at?.slice(11, 16) ?? '',
    booking: order
      ? {
          booking_id: order.booking_id,
          date: order.date,
          client_cn: order.client_cn,
          character_text: order.character_text,
        }
      : null,
  };
}

function readTodo(ledger: Ledger, held: TodoFields, body: Json): TodoFields {
  const given: Json = { ...held, ...body };
  const title = readTrimmed(given, 'title', '标题', 120);
  if (title === '') throw badRequest('请填写标题。');
  return {
    title,
    note: readText(given, 'note', '备注', 1000),
    due_at: readOptional(given, 'due_at', () => {
      // Seconds are dropped: "2025-03-07T14:30:00" becomes "2025-03-07T14:30". A day without "T"
      // stays a bare day, for which `describeTodo` gives an empty time.
      const [day = '', time] = String(given.due_at).split('T');
      if (!isDay(day) || (time !== undefined && !isClockTime(time.slice(0, 5))))
        throw badRequest('截止时间不正确。');
      return time === undefined ? day : `${day}T${time.slice(0, 5)}`;
    }),
    booking_id: readOptional(given, 'booking_id', () => {
      const order = ledger.orders.find(given.booking_id);
      if (!order) throw badRequest('关联的单子已经不存在，请重新选择。');
      return order.booking_id;
    }),
  };
}

const path = '/api/app/v1/bookings/todos';

export const todoRoutes = (ledgers: Ledgers): Route[] => [
  post(path, (call) => {
    const ledger = ledgers.of(call.userId);
    const todo = ledger.todos.add({ ...readTodo(ledger, emptyTodo, call.body), done: false });
    return { todo: describeTodo(ledger, todo) };
  }),

  put(`${path}/:id`, (call) => {
    const ledger = ledgers.of(call.userId);
    const todo = ledger.todos.get(call.params.id);
    ledger.todos.change(todo, readTodo(ledger, todo, call.body));
    return { todo: describeTodo(ledger, todo) };
  }),

  remove(`${path}/:id`, (call) => {
    ledgers.of(call.userId).todos.remove(call.params.id);
    return {};
  }),
];
