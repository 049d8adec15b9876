import { isJsonObject, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { type ListedOrder, readListedOrder } from './listed-order.ts';

/** A to-do as the task list and the calendar give it. What one of them does not tell is undefined. */
export interface ListedTodo {
  readonly id: number;
  readonly title: string;
  readonly note: string | undefined;
  /** A day, or a day with a clock time: "2026-05-01T18:00". Null for neither. */
  readonly dueAt: string | null | undefined;
  readonly orderId: number | null | undefined;
  readonly order: ListedOrder | undefined;
}

/** When a to-do is due, as the service keeps it. */
export function dueAt(day: string, time: string): string | null {
  if (!day) return null;
  return time ? `${day}T${time}` : day;
}

// Cut as text: a `Date` would shift with the time zone.
export const dueDay = ({ dueAt }: Pick<ListedTodo, 'dueAt'>): string => dueAt?.slice(0, 10) ?? '';
export const dueTime = ({ dueAt }: Pick<ListedTodo, 'dueAt'>): string => dueAt?.slice(11, 16) ?? '';

/** The calendar gives day and time as `date` and `time`, the task list as `due_date` and `due_time`. */
function readDue(json: JsonObject): string | null | undefined {
  if ('date' in json) return dueAt(textOrEmpty(json.date), textOrEmpty(json.time));
  if ('due_date' in json) return dueAt(textOrEmpty(json.due_date), textOrEmpty(json.due_time));
  return 'due_at' in json ? textOrEmpty(json.due_at) || null : undefined;
}

export function readListedTodo(json: JsonObject): ListedTodo {
  const order = isJsonObject(json.booking) ? readListedOrder(json.booking) : undefined;
  const isLinkTold = 'booking_id' in json || 'booking' in json;
  return {
    id: jsonIntOrNull(json.todo_id) ?? 0,
    title: textOrEmpty(json.title),
    note: 'note' in json ? textOrEmpty(json.note) : undefined,
    dueAt: readDue(json),
    orderId: isLinkTold ? (jsonIntOrNull(json.booking_id) ?? order?.id ?? null) : undefined,
    order,
  };
}

/** What the form changes. What the list that opened it did not tell is `undefined`, until the user fills it in. */
export type TodoFields = Omit<ListedTodo, 'id' | 'order'>;

const serviceNames = {
  title: 'title',
  note: 'note',
  dueAt: 'due_at',
  orderId: 'booking_id',
} satisfies Record<keyof TodoFields, string>;

/** As the service takes a to-do, without what the list did not tell: the service keeps that. */
export function writeTodo(todo: TodoFields): JsonObject {
  const told = Object.entries(serviceNames).map(([field, name]) => [name, todo[field as keyof TodoFields]]);
  return Object.fromEntries(told.filter(([, value]) => value !== undefined));
}
