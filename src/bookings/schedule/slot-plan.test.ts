/*
 * Checks that the guests' picks still point at the right slots after each edit of a `SlotPlan`.
 * Picks are indexes, so adding, inserting or removing a slot has to renumber them. The helper
 * `planOf` opens a plan with an `onEdit` that does nothing, and reads times and picks back as
 * plain values. The last table tests `slotsAreValid` by itself.
 */
import { expect, test } from 'vitest';
import { readListedOrder } from '../common/listed-order.ts';
import { slotsAreValid } from './clock-slots.ts';
import { GuestChoice } from './guest-choice.ts';
import { SlotPlan } from './slot-plan.ts';

/**
 * A text without a dash or an end gives an empty `end`, which the tables use for unfinished slots.
 */
const slot = (text: string) => {
  const [start = '', end = ''] = text.split('-');
  return { start, end };
};

/** A plan with guests 1, 2, … and the slots that each has picked. */
function planOf(slots: string[], ...picks: number[][]) {
  const plan = new SlotPlan(() => {});
  const orders = picks.map((_, index) => readListedOrder({ booking_id: index + 1 }));
  const guests = orders.map((order, index) => new GuestChoice(order, true, picks[index]!));
  plan.open(slots.map(slot), guests);
  const times = () => plan.slots.value.map(({ start, end }) => `${start}-${end}`);
  return { plan, guests, times, picked: () => guests.map((guest) => guest.picks.value) };
}

// Each guest gets the new index, also one who had picked nothing: after one slot, [] becomes [1]
// and [0] becomes [0, 1].
test.each([
  [[], '10:00-10:20'],
  [['10:00-10:20'], '10:20-10:40'],
  [['10:00-'], '10:00-10:20'],
  [['23:00-23:30'], '23:00-23:50'],
  [['23:00-24:00'], '23:00-23:59'],
])('after %j another slot is %s', (slots, added) => {
  const { plan, times, picked } = planOf(slots, [], [0]);
  plan.addSlot();
  expect(times().at(-1)).toBe(added);
  expect(picked()).toEqual([[slots.length], [0, slots.length]]);
});

// Midnight cuts the second run from five slots to three. The count 'x' is no number and stands for
// 1. The count 99 is held to 60, which still fits: 60 times 10 minutes ends at 10:00.
test.each([
  ['10:00', 20, '2', ['10:00-10:20', '10:20-10:40']],
  ['23:00', 20, '5', ['23:00-23:20', '23:20-23:40', '23:40-24:00']],
  ['10:00', 60, 'x', ['10:00-11:00']],
  ['00:00', 10, '99', 60],
])('a run from %s of %i minutes, %s times', (start, length, count, made) => {
  const { plan, times } = planOf([]);
  plan.setGenStart(start);
  plan.setGenLength(length);
  plan.setGenCount(count);
  plan.generateSlots();
  if (typeof made === 'number') expect(times()).toHaveLength(made);
  else expect(times()).toEqual(made);
  // The text after "10:00-" is the end of the last slot, where the next run is to start.
  expect(plan.genStart.value).toBe(times().at(-1)!.slice(6));
});

test('a run goes among the slots in their order: every guest can take it, and what each had picked stays', () => {
  const { plan, times, picked } = planOf(['12:00-12:20', '12:20-12:40'], [], [1]);
  plan.setGenStart('09:00');
  // Opening a plan with two guests sets the count to 2, so it is put back to 1 here.
  plan.setGenCount('1');
  plan.generateSlots();
  expect(times()).toEqual(['09:00-09:20', '12:00-12:20', '12:20-12:40']);
  expect(picked()).toEqual([[0], [0, 2]]);
});

test("removing a slot moves the guests' picks with the others", () => {
  const { plan, guests, picked } = planOf(['a', 'b', 'c'], [0, 1, 2], [2], [1]);
  plan.removeSlot(1);
  expect(picked()).toEqual([[0, 1], [1], []]);
  plan.toggleSlot(guests[1]!, 0);
  expect(picked()[1]).toEqual([0, 1]);
  // Guest 2 has both remaining slots, so this clears them; guest 3 has none and gets both. Guest 1
  // is left out and vanishes from `choices`.
  plan.toggleAllSlots(guests[1]!);
  plan.toggleAllSlots(guests[2]!);
  plan.include(guests[0]!, false);
  expect(plan.choices).toEqual({ 2: [], 3: [0, 1] });
});

// Order does not matter and slots may touch, but overlaps, a missing end and a length of zero are
// refused.
test.each([
  [true, ['10:20-10:40', '10:00-10:20']],
  [true, []],
  [false, ['10:00-10:30', '10:20-10:40']],
  [false, ['10:00-']],
  [false, ['10:00-10:00']],
  [true, ['23:40-24:00']],
])('%s: %j can be saved', (isValid, slots) => {
  expect(slotsAreValid(slots.map(slot))).toBe(isValid);
});
