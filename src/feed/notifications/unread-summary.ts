import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOr } from '../../values/json.ts';
import { notificationCategories, notificationKinds } from './notification-kinds.ts';

/** The user's unread notifications. */
export interface UnreadSummary {
  /** How many came of each kind, as the service names them. */
  readonly stats: JsonObject;
  /** The unread events of each category. */
  readonly counts: Readonly<Record<string, number>>;
  readonly announcements: readonly JsonObject[];
}

const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, number) => sum + number, 0);
const kindsIn = (wanted: string) => notificationKinds.filter(({ category }) => category === wanted);
const countOf = (stats: JsonObject, name: string) => jsonIntOr(stats[`new_received_${name}`], 0);

export function parseUnreadSummary(reply: JsonObject): UnreadSummary {
  const stats = asJsonMap(reply.stats);
  const counts = notificationCategories.map((category) => {
    const counters = kindsIn(category).map(({ counter, total = counter }) => total);
    return [category, sumOf([...new Set(counters)].map((counter) => countOf(stats, counter)))];
  });
  return { stats, counts: Object.fromEntries(counts), announcements: asJsonMapList(reply.announcements) };
}

export const unreadTotal = ({ counts }: UnreadSummary): number => sumOf(Object.values(counts));

/** Tells the service how many events of each kind in a category are new to the user. */
export function freshCountsText(category: string, stats: JsonObject): string {
  const count = (name: string) => Math.max(countOf(stats, name), 0);
  const kinds = kindsIn(category);
  return kinds
    .map(({ kind, counter, total }) => {
      if (total) return `${kind}:${Math.min(count(counter), count(total))}`;
      const others = kinds.filter((one) => one.total === counter).map((one) => count(one.counter));
      return `${kind}:${Math.max(count(counter) - sumOf(others), 0)}`;
    })
    .join(',');
}
