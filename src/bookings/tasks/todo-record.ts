import type { JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';

/** A day, or a day with a clock time, as the service keeps when a to-do is due; null for neither. */
export function dueAt(day: string, time: string): string | null {
  if (!day) return null;
  return time ? `${day}T${time}` : day;
}

/**
 * The to-do as its editor reads it. The calendar gives its day and time as `date` and `time`, the task
 * list as `due_date` and `due_time`; what neither tells stays absent, so that saving leaves it alone.
 */
export function todoForEditor(item: JsonObject): JsonObject {
  const todo: Record<string, unknown> = { ...item };
  if ('date' in item) todo.due_at = dueAt(textOrEmpty(item.date), textOrEmpty(item.time));
  else if ('due_date' in item) todo.due_at = dueAt(textOrEmpty(item.due_date), textOrEmpty(item.due_time));
  if (!('booking_id' in item) && 'booking' in item) {
    todo.booking_id = jsonIntOrNull(asJsonMap(item.booking).booking_id) ?? null;
  }
  return todo;
}
