import { expect, test } from 'vitest';
import { mergeRows } from './merge-rows.ts';

const row = (title: string, price = '') => ({ title, price });
const [a, b, c] = [row('a'), row('b'), row('c')];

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
])('%s', (_name, before, mine, theirs, merged) => {
  expect(mergeRows<unknown>(before, mine, theirs)).toEqual(merged);
});
