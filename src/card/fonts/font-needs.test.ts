/*
 * Checks which fonts and characters fontNeedsOf reports for a card.
 */
import { expect, test } from 'vitest';
import { CardView } from '../model/card-view.ts';
import { fontNeedsOf } from './font-needs.ts';

test('a look needs its fonts for every character that stands in the card', () => {
  // Values count at any depth, keys such as 键 don't. 𠮷 takes two UTF-16 units and must stay one
  // character.
  const blocks = [{ id: 71, 键: '花', config: { items: [{ name: '𠮷' }, ['雪', true]] } }];
  const { fonts, characters } = fontNeedsOf(new CardView({ layout: { key: 'ticket' }, blocks }));
  expect(fonts).toEqual(['noto_serif_sc', 'playfair']);
  expect(['花', '𠮷', '雪', '续', '键'].map((one) => characters.has(one))).toEqual([
    true,
    true,
    true,
    true,
    false,
  ]);
  // Without a layout no display font is needed.
  expect(fontNeedsOf(new CardView({})).fonts).toEqual([]);
});
