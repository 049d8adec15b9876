/*
 * Checks how `mergePlan` joins two edits of a plan that began from the same text or props.
 */
import { expect, test } from 'vitest';
import { readPlanFields } from '../shoot-plan.ts';
import { mergePlan } from './merge-plan.ts';

/**
 * A slash stands for a line break, so `A//B` has an empty line between its paragraphs.
 */
const lines = (text: string) => text.replaceAll('/', '\n');
const notes = (text: string) => readPlanFields({ notes: lines(text) });

// The columns are the text before, mine, theirs and the result. Where both changed the same line,
// both versions stay, theirs first: `B2` above `B1`.
test.each([
  ['each changes a line', 'A/B/C', 'A1/B/C', 'A/B/C2', 'A1/B/C2'],
  ['both change the same line', 'A/B/C', 'A/B1/C', 'A/B2/C', 'A/B2/B1/C'],
  ['two lines here, one of them there', 'A/B/C/D', 'A/B1/C1/D', 'A/B/C2/D', 'A/B1/C2/C1/D'],
  ['a line that is deleted here is changed there', 'A/B/C', 'A/C', 'A/B2/C', 'A/B2/C'],
  ['a new line within, another at the end', 'A/B', 'A/N/B', 'A/B/Z', 'A/N/B/Z'],
  ['the same new line, also where another has gone', 'A/B', 'X', 'A/B/X', 'X'],
  ['paragraphs', 'A//B', 'A//B//X', 'A//Z//B', 'A//Z//B//X'],
])('notes of two: %s', (_, before, mine, theirs, merged) => {
  expect(mergePlan(notes(mine), notes(before), notes(theirs)).notes).toBe(lines(merged));
});

test('a prop that both have added is packed once one of them has packed it', () => {
  // Makes one prop for each argument; `props()` is therefore a plan without any, from which both
  // sides added theirs.
  const props = (...packed: boolean[]) =>
    readPlanFields({ props: packed.map((done) => ({ text: '伞', done })) });
  expect(mergePlan(props(false), props(), props(true)).props).toEqual([{ text: '伞', done: true }]);
  expect(mergePlan(props(true), props(), props(false)).props).toEqual([{ text: '伞', done: true }]);
});
