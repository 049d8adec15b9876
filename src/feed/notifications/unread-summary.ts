import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOr } from '../../values/json.ts';
import { type NotificationKind, notificationCategories, notificationKinds } from './notification-kinds.ts';

/** The user's unread notifications. */
export interface UnreadSummary {
  /** How many came of each kind, as the service names them. */
  readonly stats: JsonObject;
  /** The unread events of each category. */
  readonly counts: Readonly<Record<string, number>>;
  readonly announcements: readonly JsonObject[];
}

const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0);

/** How many events of each kind in a category are unread. */
function unreadByKind(wanted: string, stats: JsonObject): [kind: string, count: number][] {
  const countOf = (counter: string) => Math.max(jsonIntOr(stats[`new_received_${counter}`], 0), 0);
  const reminders = countOf('reminders');
  const ofBookings = Math.min(countOf('booking_reminders'), reminders);
  const parts: Partial<Record<NotificationKind, number>> = {
    tag_reminder: reminders - ofBookings,
    booking_reminder: ofBookings,
  };
  return notificationKinds
    .filter(({ category }) => category === wanted)
    .map(({ kind, counter }) => [kind, parts[kind] ?? countOf(counter)]);
}

export function parseUnreadSummary(reply: JsonObject): UnreadSummary {
  const stats = asJsonMap(reply.stats);
  const counts = notificationCategories.map((category) => [
    category,
    sumOf(unreadByKind(category, stats).map(([, count]) => count)),
  ]);
  return { stats, counts: Object.fromEntries(counts), announcements: asJsonMapList(reply.announcements) };
}

export const unreadTotal = ({ counts }: UnreadSummary): number => sumOf(Object.values(counts));

/** Tells the service how many events of each kind in a category are new to the user. */
export const freshCountsText = (category: string, stats: JsonObject): string =>
  unreadByKind(category, stats)
    .map(([kind, count]) => `${kind}:${count}`)
    .join(',');
