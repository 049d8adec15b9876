import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, isJsonObject, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { type ListedOrder, readListedOrder } from '../common/listed-order.ts';
import { type ListedTodo, readListedTodo } from '../common/listed-todo.ts';

/** Something to do now: the next step of an order, or a to-do of the user's own. */
export interface Task {
  readonly key: string;
  /** "shoot", "retouch", "deliver", "balance" or "todo". */
  readonly kind: string;
  readonly label: string;
  readonly dueDate: string;
  readonly dueTime: string;
  readonly orderId: number;
  readonly order: ListedOrder | undefined;
  /** Nothing for the step of an order. */
  readonly todo: ListedTodo | undefined;
}

export interface TaskGroup {
  readonly key: string;
  readonly label: string;
  readonly tasks: readonly Task[];
}

export interface TaskList {
  readonly groups: readonly TaskGroup[];
  /** With the number of tasks of each kind, whatever is shown. */
  readonly kinds: readonly { readonly key: string; readonly label: string; readonly count: number }[];
  /** Whose orders can be chosen; the ids as texts. */
  readonly events: readonly { readonly id: string; readonly title: string }[];
}

export function readTask(json: JsonObject): Task {
  const kind = textOrEmpty(json.kind);
  return {
    key: textOrEmpty(json.key),
    kind,
    label: textOrEmpty(json.label),
    dueDate: textOrEmpty(json.due_date),
    dueTime: textOrEmpty(json.due_time),
    orderId: jsonIntOrNull(json.booking_id) ?? 0,
    order: isJsonObject(json.booking) ? readListedOrder(json.booking) : undefined,
    todo: kind === 'todo' ? readListedTodo(json) : undefined,
  };
}

export function readTaskList(reply: JsonObject): TaskList {
  const counts = asJsonMap(reply.counts);
  return {
    groups: asJsonMapList(reply.groups).map(({ key, label, items }) => ({
      key: textOrEmpty(key),
      label: textOrEmpty(label),
      tasks: asJsonMapList(items).map(readTask),
    })),
    kinds: asJsonMapList(reply.kinds).map(({ key, label }) => ({
      key: textOrEmpty(key),
      label: textOrEmpty(label),
      count: jsonIntOrNull(counts[textOrEmpty(key)]) ?? 0,
    })),
    events: asJsonMapList(reply.events).map(({ event_id, title }) => ({
      id: textOrEmpty(event_id),
      title: textOrEmpty(title),
    })),
  };
}
