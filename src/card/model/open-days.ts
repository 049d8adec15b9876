import { byCode, dayState } from '../../bookings/common/ledger-codes.ts';
import { isDay, padTwoDigits, weekday } from '../../values/days.ts';
import { asJsonMapList, type JsonObject, jsonIntOr, textOrEmpty } from '../../values/json.ts';

interface ShownState {
  /** Stands for the state in a card's months. */
  readonly key: string;
  readonly name: string;
  readonly colour: string;
}

/** How cards show the ledger's states of days. The service takes the keys from here. */
export const shownStates = byCode<keyof typeof dayState, ShownState>(dayState, {
  free: { key: 'open', name: '可约', colour: '#34C08B' },
  few: { key: 'few', name: '少量', colour: '#F2B33D' },
  full: { key: 'full', name: '已满', colour: '#E5677A' },
  rest: { key: 'rest', name: '休息', colour: '#B8B3C2' },
});

const byKey = new Map([...shownStates.values()].map((state) => [state.key, state]));

/** The booking state of a day; `undefined` for one without. */
export const dayStateOf = ({ key }: JsonObject): ShownState | undefined => byKey.get(textOrEmpty(key));

/** The booking states that occur in these months. */
export function statesIn(months: readonly JsonObject[]): ShownState[] {
  const seen = new Set(months.flatMap(({ cells }) => asJsonMapList(cells).map(dayStateOf)));
  return [...shownStates.values()].filter((state) => seen.has(state));
}

/** How many cells are empty before a month's first day: 0 to 41, whatever the service says. */
export const leadOf = ({ lead }: JsonObject): number => Math.min(Math.max(jsonIntOr(lead, 0), 0), 41);

/** The weekdays over a month's columns; none when its label doesn't tell which month it is. */
export function weekdaysOver(month: JsonObject): string[] {
  const [, year, number] = /^(\d{4})\D+(\d{1,2})\D*$/.exec(textOrEmpty(month.label)) ?? [];
  const first = `${year}-${padTwoDigits(Number(number))}-01`;
  if (!isDay(first)) return [];
  // 41 is 1 less than a multiple of 7, as `weekday` counts from 1. It keeps the index from being negative.
  const start = weekday(first) + 41 - leadOf(month);
  return Array.from({ length: 7 }, (_, column) => '一二三四五六日'[(start + column) % 7]!);
}
