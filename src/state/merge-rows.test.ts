/*
 * Checks mergeRows on a table of chosen cases, then on pairs of lists that up to two edits on
 * either side produce. The second part has no fixed results: it takes the merged list apart by the
 * first letter of each name and asks whether what is left of each row is among the outcomes that
 * `fates` permits. It does not check the order of different rows.
 */
import { expect, test } from 'vitest';
import { mergeRows } from './merge-rows.ts';

const row = (title: string, price = '') => ({ title, price });
const [a, b, c] = [row('a'), row('b'), row('c')];
const show = (day: string, time: string, event = '漫展') => ({ date: `2027-03-${day}`, time, event });

// After the title come the list as shown, as edited here, as the service has it, and as merged. In
// 'two fields of one row', the row is recognised here by its title 'a' and there by its equal
// price, so price '9' and title 'aa' meet in one row.
test.each([
  ['nothing changed elsewhere', [a, b], [a, row('b', '9')], [a, b], [a, row('b', '9')]],
  ['a price here, a new row there', [a, b], [a, row('b', '9')], [a, b, c], [a, row('b', '9'), c]],
  ['two fields of one row', [a], [row('a', '9')], [row('aa')], [row('aa', '9')]],
  ['a row deleted here', [a, b, c], [a, c], [a, b, row('c', '1')], [a, row('c', '1')]],
  ['a row deleted there, and one typed here', [a, b, c], [a, b, row('c', '1')], [b, c], [b, row('c', '1')]],
  ['a row deleted there whose words were changed here', [a, b], [a, row('b', '9')], [a], [a, row('b', '9')]],
  ['the same new row in both, after a lost answer', [a], [a, row('b ')], [a, b], [a, row('b ')]],
  ['new rows in both', [a], [a, b], [a, c], [a, c, b]],
  ['texts', ['x', 'y'], ['x', 'y', 'z'], ['y'], ['y', 'z']],
  [
    'one event, moved by both',
    [show('01', '10')],
    [show('02', '10')],
    [show('01', '14')],
    [show('02', '10')],
  ],
  [
    'one event, moved by both, which got an end there',
    [show('01', '')],
    [show('02', '')],
    [{ ...show('20', ''), end_date: '2027-03-22' }],
    [show('02', '')],
  ],
  [
    'one event on two days, deleted and moved',
    [show('01', '10'), show('02', '10')],
    [show('02', '10')],
    [show('01', '10'), show('02', '14')],
    [show('02', '14')],
  ],
])('%s', (_name, before, mine, theirs, merged) => {
  // For an event moved here, mergeRow sets a missing `end_date` to undefined. toEqual takes that
  // for an absent key, as the case with an end there needs.
  expect(mergeRows<unknown>(before, mine, theirs)).toEqual(merged);
});

// Names and prices begin with the letter of their row, also after they were changed.
interface Priced {
  readonly name: string;
  readonly price: string;
}
const priced = (letter: string): Priced => ({ name: letter, price: `${letter}1` });
const list = ['a', 'b', 'c'].map(priced);

/** The list after each possible step: a row deleted, renamed, with another price, or a new one at any place. */
const afterStep = (rows: readonly Priced[], letter: string): Priced[][] => [
  ...rows.flatMap((old, place) => [
    rows.toSpliced(place, 1),
    rows.with(place, { ...old, name: old.name + letter }),
    rows.with(place, { ...old, price: old.price + letter }),
  ]),
  ...Array.from({ length: rows.length + 1 }, (_, place) => rows.toSpliced(place, 0, priced(letter))),
];

/**
 * Keeps the untouched list and the single steps too: 1 + 13 + 173 = 187 lists, so the test below
 * merges 187 × 187 pairs.
 */
function afterTwoSteps(first: string, second: string): Priced[][] {
  const once = afterStep(list, first);
  return [list, ...once, ...once.flatMap((rows) => afterStep(rows, second))];
}

/** What may have become of a row, in the one list or the other. */
function fates(old: Priced | undefined, mine: Priced | undefined, theirs: Priced | undefined): Priced[][] {
  const isChanged = (now: Priced) => now.name !== old?.name || now.price !== old.price;
  // A row deleted here but changed there may stay or go; one that is new there has no `old` and
  // must stay.
  if (!mine) return theirs && isChanged(theirs) ? [[theirs], ...(old ? [[]] : [])] : [[]];
  if (!theirs) return isChanged(mine) ? [[mine]] : [[]];
  const name = mine.name === old?.name ? theirs.name : mine.name;
  const price = mine.price === old?.price ? theirs.price : mine.price;
  // The joined row is the one outcome unless both sides changed it; then both versions may also
  // stand together, in either order.
  return [
    [{ name, price }],
    ...(isChanged(mine) && isChanged(theirs)
      ? [
          [theirs, mine],
          [mine, theirs],
        ]
      : []),
  ];
}

test('whatever two phones do to a price list, no row is lost or doubled, and none gets the price of another', () => {
  const faults: unknown[] = [];
  for (const mine of afterTwoSteps('m', 'n')) {
    for (const theirs of afterTwoSteps('t', 'u')) {
      const merged = mergeRows(list, mine, theirs);
      const isRight = [...'abcmntu'].every((letter) => {
        const ofIt = (rows: readonly Priced[]) => rows.filter(({ name }) => name.startsWith(letter));
        const [[old], [own], [other]] = [ofIt(list), ofIt(mine), ofIt(theirs)];
        const now = JSON.stringify(ofIt(merged));
        return fates(old, own, other).some((fate) => JSON.stringify(fate) === now);
      });
      if (!isRight) faults.push({ mine, theirs, merged });
    }
  }
  expect(faults).toEqual([]);
});
