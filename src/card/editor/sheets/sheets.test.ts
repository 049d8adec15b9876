/*
 * Checks the plain functions behind the editor's sheets without drawing anything: merging a chosen
 * order into the card's present blocks, searching the block catalog, and summing up a block in one
 * line.
 */
import { expect, test } from 'vitest';
import { orderWith } from '../block-order.ts';
import { BlockCatalog, CardEditorData, EditorCardBlock } from '../editor-data.ts';
import { findBlocks } from './add-block-sheet.tsx';
import { blockSummaryLine } from './block-summary.ts';

const cardOf = (blocks: readonly number[], socials: readonly number[]) =>
  new CardEditorData({
    blocks: [
      ...blocks.map((block_id) => ({ block_id })),
      ...socials.map((block_id) => ({ block_id, social: true })),
    ],
  });

// The social blocks 7 and 8 come first in the result though the card holds them last. Block 9,
// unknown to the choice, stays second among the others; block 2, gone from the card, is dropped.
test.each([
  ['as chosen', [1, 2, 3], [3, 1, 2], [7, 8, 3, 1, 2]],
  ['one came meanwhile: it keeps its place', [1, 9, 2, 3], [3, 1, 2], [7, 8, 3, 9, 1, 2]],
  ['one has gone meanwhile', [1, 3], [3, 1, 2], [7, 8, 3, 1]],
])('the order that is saved: %s', (_, now, chosen, saved) => {
  expect(orderWith(cardOf(now, [7, 8]), chosen)).toEqual(saved);
});

const catalog = new BlockCatalog({
  groups: [
    { label: '图片', items: [{ type: 'image', label: '单张图片' }] },
    { label: '更多', items: [{ type: 'faq', label: 'FAQ 常见问题' }] },
  ],
});

// Blanks around the text and letter case don't matter. The type `image` finds nothing, since only
// labels are searched.
test.each([
  ['图片', ['image']],
  [' faq ', ['faq']],
  ['image', []],
  ['', ['image', 'faq']],
])('a search for "%s" goes by the names that are shown', (text, types) => {
  expect(findBlocks(catalog, text).flatMap(({ items }) => items.map(({ type }) => type))).toEqual(types);
});

test.each([
  [{ label: ' ', title: '价目', url: 'x' }, '价目'],
  [{ text: '第一行\n第二行' }, '第一行 第二行'],
  [{ items: [] }, ''],
])('a block in one line: %o', (config, line) => {
  expect(blockSummaryLine(new EditorCardBlock({ config }))).toBe(line);
});
