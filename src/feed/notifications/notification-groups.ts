import { dayKeyYmd } from '../../values/days.ts';
import { asJsonMapList, type JsonObject, jsonIntOr, textOrEmpty } from '../../values/json.ts';
import { parseNotificationTime } from './notification-times.ts';

/** Events that share one row of the list. */
export interface NotificationGroup {
  readonly kind: string;
  readonly today: boolean;
  readonly time: number | undefined;
  /** The event whose fields the row shows. */
  readonly lead: JsonObject;
  /** All events of the row, the lead first. */
  readonly members: readonly JsonObject[];
  /** At least one of them is new to the user. */
  readonly fresh: boolean;
}

/** Likes of one work on one day of the phone become one row; all else stands alone. Newest first. */
export function groupNotificationItems(
  items: readonly JsonObject[],
  fresh: ReadonlySet<JsonObject>,
  now: number,
): NotificationGroup[] {
  const today = dayKeyYmd(now);
  const groups = new Map<unknown, NotificationGroup>();
  const timed = items.map((item) => ({ item, time: parseNotificationTime(item.created_at) }));
  for (const { item, time } of timed.sort((a, b) => (b.time ?? 0) - (a.time ?? 0))) {
    const kind = textOrEmpty(item.kind);
    const isToday = time !== undefined && dayKeyYmd(time) === today;
    const imageId = textOrEmpty(item.image_id);
    const key = kind === 'like' && imageId ? `${isToday} ${imageId}` : item;
    const known = groups.get(key) ?? { kind, today: isToday, time, lead: item, members: [], fresh: false };
    const members = [...known.members, item];
    groups.set(key, { ...known, members, fresh: known.fresh || fresh.has(item) });
  }
  return [...groups.values()];
}

/** Groups for a service that has already gathered the events into rows. */
export const groupServerRows = (rows: readonly JsonObject[]): NotificationGroup[] =>
  rows.toSorted((a, b) => jsonIntOr(b.time, 0) - jsonIntOr(a.time, 0)).map(readServerRow);

function readServerRow(row: JsonObject): NotificationGroup {
  const actors = asJsonMapList(row.actors);
  return {
    kind: textOrEmpty(row.kind),
    today: row.group === 'today',
    time: parseNotificationTime(row.created_at),
    lead: { ...actors[0], ...row },
    members: actors.length > 0 ? actors : [row],
    fresh: row.fresh === true,
  };
}
