import {
  asJsonMap,
  asJsonMapList,
  isJsonObject,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';
import { readListedOrder } from '../common/listed-order.ts';
import { readListedTodo } from '../common/listed-todo.ts';

/** What there can be to do. A newer service may know more. */
export type TaskKind = 'shoot' | 'retouch' | 'deliver' | 'balance' | 'todo';

/** Something to do now: the next step of an order, or a to-do of the user's own. */
export function readTask(json: JsonObject) {
  const kind = textOrEmpty(json.kind);
  return {
    key: textOrEmpty(json.key),
    /** A `TaskKind`, as far as this version knows it. */
    kind,
    label: textOrEmpty(json.label),
    dueDate: textOrEmpty(json.due_date),
    dueTime: textOrEmpty(json.due_time),
    /** Whose next step it is. A to-do changes no order: it says itself to which one it is linked. */
    orderId: (kind !== 'todo' && jsonIntOrNull(json.booking_id)) || 0,
    order: isJsonObject(json.booking) ? readListedOrder(json.booking) : undefined,
    todo: kind === 'todo' ? readListedTodo(json) : undefined,
  };
}
export type Task = ReturnType<typeof readTask>;

export function readTaskList(reply: JsonObject) {
  const counts = asJsonMap(reply.counts);
  return {
    groups: asJsonMapList(reply.groups).map(({ key, label, items }) => ({
      key: textOrEmpty(key),
      label: textOrEmpty(label),
      tasks: asJsonMapList(items).map(readTask),
    })),
    /** With the number of tasks of each, whichever are shown. */
    kinds: asJsonMapList(reply.kinds).map(({ key, label }) => ({
      key: textOrEmpty(key),
      label: textOrEmpty(label),
      count: jsonIntOrNull(counts[textOrEmpty(key)]) ?? 0,
    })),
    /** Whose tasks can be chosen. */
    events: asJsonMapList(reply.events).map(({ event_id, title }) => ({
      id: textOrEmpty(event_id),
      title: textOrEmpty(title),
    })),
  };
}
export type TaskList = ReturnType<typeof readTaskList>;
