import { type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { joinParts } from './join-parts.ts';
import { orderStatus } from './ledger-codes.ts';

/** An order as lists, tasks and the calendar show it. Texts are empty where nothing is known. */
export function readListedOrder(json: JsonObject) {
  const kind = textOrEmpty(json.kind);
  const eventId = jsonIntOrNull(json.event_id);
  return {
    id: jsonIntOrNull(json.booking_id) ?? 0,
    eventId,
    eventTitle: textOrEmpty(json.event_title),
    /** Else it is a shoot of its own, which has a plan. */
    isOfEvent: kind ? kind === 'convention' : eventId !== undefined,
    planPath: textOrEmpty(json.url),
    status: jsonIntOrNull(json.status) ?? orderStatus.booked,
    date: textOrEmpty(json.date),
    startTime: textOrEmpty(json.start_time),
    endTime: textOrEmpty(json.end_time),
    clientCn: textOrEmpty(json.client_cn),
    character: textOrEmpty(json.character_text),
    costume: textOrEmpty(json.costume),
    photoCount: jsonIntOrNull(json.photo_count) ?? 0,
    /** In cents. */
    balance: jsonIntOrNull(json.balance) ?? 0,
  };
}
export type ListedOrder = Readonly<ReturnType<typeof readListedOrder>>;

export const isCancelled = ({ status }: ListedOrder): boolean => status === orderStatus.cancelled;

export const shootKind = ({ isOfEvent }: ListedOrder): string => (isOfEvent ? '漫展' : '正片');

export const clientOf = ({ clientCn }: Pick<ListedOrder, 'clientCn'>): string => clientCn || '（未填 CN）';

/** "小白 · 初音未来" */
export const describeClient = (order: Pick<ListedOrder, 'clientCn' | 'character'>): string =>
  joinParts(clientOf(order), order.character);

/** "14:00–15:30", "14:00" or that there is no time yet. */
export function hoursOf({ startTime, endTime }: Pick<ListedOrder, 'startTime' | 'endTime'>): string {
  if (!startTime) return '未定时间';
  return endTime ? `${startTime}–${endTime}` : startTime;
}
