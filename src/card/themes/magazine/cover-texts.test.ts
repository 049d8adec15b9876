/*
 * Checks the three texts that the magazine's cover derives from a card: the marked phrases, the
 * list of contents and the columns that run downwards. Each case ends at a limit or an empty
 * input.
 */
import { expect, test } from 'vitest';
import { CardView } from '../../model/card-view.ts';
import { contentsOf, highlightsOf, verticalColumnsOf } from './cover-texts.ts';

test.each([
  ['夜色| 末班地铁 ・雨后 ｜街道', ['夜色', '末班地铁', '雨后']],
  ['·只有一句·', ['只有一句']],
  ['', []],
])('of the headline "%s" the cover marks %j', (headline, phrases) => {
  expect(highlightsOf(headline)).toEqual(phrases);
});

test('the cover announces four pages by their sections; what only goes on is none of them', () => {
  const pages = [
    { role: 'cover', title: '封面' },
    { index: 1, title: '二', items: [{ id: '7' }] },
    { index: 2, title: '二', cont: true },
    { index: 3, title: '四', items: [{ id: '8' }] },
    { title: '五' },
    { index: 9, title: '六' },
    { index: 10, title: '七' },
  ];
  const blocks = [
    { id: 7, type: 'section', config: { title: '专题' } },
    { id: 8, type: 'text' },
  ];
  // The page without an index is announced as number 1, and '七' is dropped as the fifth entry. A
  // section's title wins over the page's own, hence '专题'.
  expect(contentsOf(new CardView({ blocks, pagination: { pages } }))).toEqual([
    { number: 2, title: '专题' },
    { number: 4, title: '四' },
    { number: 1, title: '五' },
    { number: 10, title: '六' },
  ]);
});

// Of 50 characters 45 fit and 5 are lost. A full stop in sixteenth place joins the first column,
// which makes it 16 long.
test.each([
  ['字'.repeat(50), [15, 15, 15]],
  ['字'.repeat(16), [15, 1]],
  [`${'字'.repeat(15)}。${'字'.repeat(3)}`, [16, 3]],
  ['', []],
])('"%s" runs down in columns of %j', (text, lengths) => {
  expect(verticalColumnsOf(text).map(({ length }) => length)).toEqual(lengths);
});
