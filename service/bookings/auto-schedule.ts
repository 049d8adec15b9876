/*
 * Shares out the slots of one day among the guests of an event. A preview reads slots and choices,
 * takes away the slots that other orders hold, and answers with an arrangement or with the
 * conflicts; it changes no order. Only `apply` writes times, after checking the assignment it is
 * sent against the orders as they now stand. Drafts and templates pass through the same reader for
 * slots. Choices name a slot by its index in the list that came with them, so the two belong
 * together and that list must keep its order.
 */
import { asJsonMapList, isJsonObject } from '../../src/values/json.ts';
import { badRequest, type Call, get, type Json, post, put, type Route, remove } from '../core/area.ts';
import { putNewest } from '../core/lists.ts';
import { readClock, readDay, readTrimmed, wholeOf } from '../core/read-fields.ts';
import { daysOfEvent, isLive, longestEvent, ordersOfEvent } from './events.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import type { Order, Slot } from './ledger-records.ts';
import { inGuestOrder, keepAgreed, matchGuests, matchOtherwise, type Wishes } from './matching.ts';

const mostSlots = 300;

/**
 * Clashes are looked for in a sorted copy, where it is enough to compare each slot with the one
 * before. Slots may touch: 10:00–10:30 and 10:30–11:00 pass, while a start at 10:29 is refused. An
 * empty list passes too.
 */
function readSlots(value: unknown): Slot[] {
  const slots = asJsonMapList(value).map((slot) => ({
    start: readClock(slot, 'start'),
    end: readClock(slot, 'end'),
  }));
  if (slots.length > mostSlots) throw badRequest(`最多 ${mostSlots} 个坑位。`);
  const sorted = [...slots].sort((a, b) => (a.start < b.start ? -1 : 1));
  const clash = sorted.some(
    ({ start, end }, index) => end <= start || start < (sorted[index - 1]?.end ?? ''),
  );
  if (clash) throw badRequest('坑位时间有重叠，或结束不晚于开始。');
  // Goes back in the order it was sent, not sorted, because the choices point into it by index.
  return slots;
}

/** The indexes of the slots that each guest can take. Unknown guests and slots are left out. */
function readChoices(value: unknown, guests: readonly Order[], slotCount: number): Record<string, number[]> {
  const given = isJsonObject(value) ? value : {};
  const choices: Record<string, number[]> = {};
  for (const { booking_id: guest } of guests) {
    // A guest who is named takes part even if no valid pick remains, and can then be reported as
    // `no_choice`; one who isn't named stays out of the arrangement.
    if (!Object.hasOwn(given, guest)) continue;
    const picks = given[guest];
    // With three slots, the picks 2, 2 and 5 leave only 2. Later code looks slots up by these
    // indexes without checking them again.
    const indexes = Array.isArray(picks) ? [...new Set(picks.map(wholeOf))] : [];
    choices[guest] = indexes.filter((one) => one !== undefined && one >= 0 && one < slotCount) as number[];
  }
  return choices;
}

const describeGuest = ({ booking_id, client_cn, character_text }: Order): Json => ({
  booking_id,
  client_cn,
  character_text,
});

/** Whether the order's time lies in the slot. An order without an end takes the slot in which it begins. */
function isTakenBy({ start_time, end_time }: Order, { start, end }: Slot): boolean {
  if (start_time === null || start_time >= end) return false;
  // An order that ends at 11:00 leaves a slot from 11:00 free. One without an end that starts at
  // 10:30 takes 10:00–11:00 but no slot after it.
  return end_time === null ? start_time >= start : end_time > start;
}

/** The other orders of that day. They keep their times, so their slots can't be given to `guests`. */
const holdersOf = (ledger: Ledger, call: Call, date: string, guests: ReadonlySet<number>): Order[] =>
  ordersOfDay(ledger, call, date).filter((order) => order.date === date && !guests.has(order.booking_id));

function preview(ledger: Ledger, call: Call): Json {
  const { body } = call;
  const date = readDay(body, 'date');
  const slots = readSlots(body.slots);
  const orders = ordersOfDay(ledger, call, date);
  const choices = readChoices(body.choices, orders, slots.length);
  const guests = orders.filter((order) => String(order.booking_id) in choices);
  if (guests.length === 0) throw badRequest('请先勾选要排时间的客人。');

  // Each seed starts with another slot, and so finds another arrangement first.
  const seed = Math.abs(wholeOf(body.seed) ?? 0);
  const others = holdersOf(ledger, call, date, new Set(guests.map(({ booking_id }) => booking_id)));
  const holdersOfSlots = slots.map((slot) => others.filter((order) => isTakenBy(order, slot)));
  // Seed 1 turns the picks 0, 2, 4 into 2, 4, 0, and seed 3 leaves them as they are. `Math.max`
  // avoids a remainder by zero when a guest has no picks.
  const turn = (picks: readonly number[]) => {
    const from = seed % Math.max(picks.length, 1);
    return [...picks.slice(from), ...picks.slice(0, from)];
  };
  // Only slots without a holder remain as wishes, while `choices` keeps all picks, so that a
  // conflict can still name the orders that hold them.
  const wishes: Wishes = new Map(
    guests.map(({ booking_id }) => [
      booking_id,
      turn((choices[String(booking_id)] ?? []).filter((pick) => holdersOfSlots[pick]!.length === 0)),
    ]),
  );
  const found = matchGuests(wishes);
  // It is all or nothing: if one guest can't be placed, no arrangement is offered, only how many
  // could be.
  if (found.size < guests.length) {
    const conflicts = describeConflicts(guests, choices, holdersOfSlots, wishes, found);
    return { ok_assign: false, placeable: found.size, total: guests.length, conflicts };
  }

  const shown = isJsonObject(body.avoid) ? body.avoid : {};
  // `avoid` gives, by guest, the slot that was shown before. An entry that is no whole number
  // becomes -1, which is no slot's index.
  const avoided = guests
    .filter(({ booking_id }) => Object.hasOwn(shown, booking_id))
    .map(({ booking_id }) => [booking_id, wholeOf(shown[booking_id]) ?? -1] as const);
  const former = new Map(avoided.length > 0 ? avoided : found);
  const other = matchOtherwise(wishes, former);
  // Asked for another arrangement, it falls back to `found` when there is none. The search runs on
  // a first request as well, because `only_one` reports its result.
  const chosen = avoided.length > 0 ? (other ?? found) : firstArrangement(wishes, guests, date, slots);
  const assignment = guests
    .map((order) => {
      const slot = chosen.get(order.booking_id) ?? 0;
      const { start, end } = slots[slot] as Slot;
      return { ...describeGuest(order), start_time: start, end_time: end, slot };
    })
    .sort((a, b) => (a.start_time < b.start_time ? -1 : 1));
  return { ok_assign: true, date, assignment, only_one: other === undefined };
}

/** Guests keep agreed times that are slots of theirs; the others come in their own order. */
function firstArrangement(wishes: Wishes, guests: readonly Order[], date: string, slots: readonly Slot[]) {
  // Only the start is compared, so an agreed time counts even if the slot ends at another hour. An
  // order without a date has agreed on nothing yet.
  const agreed = guests
    .filter((order) => order.date === date)
    .map((order) => [order.booking_id, slots.findIndex(({ start }) => start === order.start_time)] as const);
  // The guests are matched again, because `kept` can hold other wishes than those that led to
  // `found`.
  const kept = keepAgreed(wishes, new Map(agreed));
  return inGuestOrder(kept, matchGuests(kept), (slot) => slots[slot]?.start ?? '');
}

/** The guests without a slot, with their choices, and the orders that want or have the same slots. */
function describeConflicts(
  guests: readonly Order[],
  choices: Readonly<Record<string, readonly number[]>>,
  holdersOfSlots: readonly (readonly Order[])[],
  wishes: Wishes,
  found: ReadonlyMap<number, number>,
): Json[] {
  return guests
    .filter((order) => !found.has(order.booking_id))
    .map((order) => {
      // The comparison by number matters: sorted as text, slot 10 would come before slot 2.
      const slots = (choices[String(order.booking_id)] ?? []).toSorted((a, b) => a - b);
      const wanted = new Set(slots);
      // Wishes leave out slots that are held, so these rivals compete for free ones. The holders
      // are added below.
      const rivals = guests.filter(
        (other) => other !== order && wishes.get(other.booking_id)?.some((slot) => wanted.has(slot)),
      );
      // An order from 10:00 to 12:00 can hold two of the wanted slots; the set lists it once.
      const all = new Set([...rivals, ...slots.flatMap((slot) => holdersOfSlots[slot]!)]);
      return {
        ...describeGuest(order),
        reason: slots.length === 0 ? 'no_choice' : 'crowded',
        slots,
        rivals: [...all].map((other) => other.booking_id),
      };
    });
}

/** The orders of that day, and those without a date: they can be scheduled on any day of the event. */
const ordersOfDay = (ledger: Ledger, call: Call, date: string): Order[] =>
  ordersOfEvent(ledger, ledger.events.get(call.params.id).event_id).filter(
    (order) => isLive(order) && (order.date === null || order.date === date),
  );

/**
 * Every check comes before the first change, so a refusal leaves all orders as they were. An order
 * that was moved to another day since the preview is no longer found and stops the whole
 * assignment.
 */
function apply(ledger: Ledger, call: Call): Json {
  const date = readDay(call.body, 'date');
  const orders = ordersOfDay(ledger, call, date);
  const changes = asJsonMapList(call.body.assignment).map((item) => {
    const order = orders.find((one) => one.booking_id === wholeOf(item.booking_id));
    if (!order) throw badRequest('有的单子已经不在这一天，请重新分配。');
    const [start_time, end_time] = [readClock(item, 'start_time'), readClock(item, 'end_time')];
    return { order, fields: { date, start_time, end_time } };
  });
  // The orders being changed don't count as holders, so two guests can swap 10:00 and 11:00
  // without blocking each other by their old times.
  const others = holdersOf(ledger, call, date, new Set(changes.map(({ order }) => order.booking_id)));
  const isTaken = changes.some(({ fields: { start_time: start, end_time: end } }) =>
    others.some((order) => isTakenBy(order, { start, end })),
  );
  if (isTaken) throw badRequest('有的时段刚被别的单子占用，请重新分配。');
  for (const { order, fields } of changes) ledger.orders.change(order, fields);
  return { updated: changes.map(({ order }) => order.booking_id) };
}

export const autoScheduleRoutes = (ledgers: Ledgers): Route[] => {
  const path = '/api/app/v1/bookings/events/:id/auto-schedule';
  const templates = '/api/app/v1/bookings/slot-templates';
  return [
    get(`${path}/draft`, (call) => {
      const ledger = ledgers.of(call.userId);
      const { event_id } = ledger.events.get(call.params.id);
      // Drafts are kept by event and day. A day without one gets an empty draft marked as not
      // saved.
      const draft = ledger.data.scheduleDrafts[`${event_id} ${call.query.get('date')}`];
      return { draft: draft ? { ...draft, saved: true } : { slots: [], choices: {}, saved: false } };
    }),

    put(`${path}/draft`, (call) => {
      const ledger = ledgers.of(call.userId);
      const event = ledger.events.get(call.params.id);
      const date = readDay(call.body, 'date');
      if (!daysOfEvent(event).includes(date)) throw badRequest('这一天不在漫展日期内，请重新选择。');
      const slots = readSlots(call.body.slots);
      // All orders of the event count here, not just those of the day, so a draft can hold choices
      // of guests whom a preview of that day leaves out.
      const choices = readChoices(call.body.choices, ordersOfEvent(ledger, event.event_id), slots.length);
      // Drafts of days outside the event are kept for a while: it may be moved back.
      const isOfEvent = (name: string) => name.startsWith(`${event.event_id} `);
      // The space ends the id, so the drafts of event 12 don't count as those of event 1.
      const name = `${event.event_id} ${date}`;
      putNewest(ledger.data.scheduleDrafts, name, { slots, choices }, longestEvent, isOfEvent);
      return {};
    }),

    post(`${path}/preview`, (call) => preview(ledgers.of(call.userId), call)),
    post(`${path}/apply`, (call) => apply(ledgers.of(call.userId), call)),

    get(templates, (call) => ({ templates: ledgers.of(call.userId).data.slotTemplates })),

    post(templates, (call) => {
      const ledger = ledgers.of(call.userId);
      const name = readTrimmed(call.body, 'name', '模板名', 80);
      if (name === '') throw badRequest('请先填模板名。');
      const slots = readSlots(call.body.slots);
      // `readSlots` accepts an empty list, which suits a draft but not a template.
      if (slots.length === 0) throw badRequest('请先添加坑位。');
      return { template: ledger.slotTemplates.add({ name, slots }) };
    }),

    remove(`${templates}/:id`, (call) => {
      ledgers.of(call.userId).slotTemplates.remove(call.params.id);
      return {};
    }),
  ];
};
