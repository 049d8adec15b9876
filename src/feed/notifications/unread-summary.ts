import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOr } from '../../values/json.ts';

/** The user's unread notifications. */
export interface UnreadSummary {
  /** How many came of each kind, as the service names them. */
  readonly stats: JsonObject;
  /** The unread events of each category. */
  readonly counts: Readonly<Record<string, number>>;
  readonly announcements: readonly JsonObject[];
}

const countOf = (stats: JsonObject, name: string) => jsonIntOr(stats[`new_received_${name}`], 0);

export function parseUnreadSummary(reply: JsonObject): UnreadSummary {
  const stats = asJsonMap(reply.stats);
  const counts = {
    engagement: countOf(stats, 'likes') + countOf(stats, 'favorites'),
    follows: countOf(stats, 'follows') + countOf(stats, 'queue_shares'),
    reminders: countOf(stats, 'reminders'),
    alerts: countOf(stats, 'photo_alerts'),
  };
  return { stats, counts, announcements: asJsonMapList(reply.announcements) };
}

export const unreadTotal = ({ counts }: UnreadSummary): number =>
  Object.values(counts).reduce((sum, count) => sum + count, 0);

/** Tells the service how many events of each kind in a category are new to the user. */
export function freshCountsText(category: string, stats: JsonObject): string {
  const count = (name: string) => Math.max(countOf(stats, name), 0);
  const reminders = count('reminders');
  // The reminders are a total: those of the booking ledger are among them.
  const ofBookings = Math.min(count('booking_reminders'), reminders);
  const kinds: Record<string, Record<string, number>> = {
    alerts: { photo_alert: count('photo_alerts') },
    follows: { follow: count('follows'), queue_share: count('queue_shares') },
    reminders: { tag_reminder: reminders - ofBookings, booking_reminder: ofBookings },
    engagement: { like: count('likes'), favorite: count('favorites') },
  };
  return Object.entries(kinds[category] ?? {})
    .map(([kind, number]) => `${kind}:${number}`)
    .join(',');
}
