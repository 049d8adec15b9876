/*
 * Renders single pages through the card's look and compares what they show, in document order:
 * heading, blocks, then the footer's lines. Each row gives the page, changes to the card or the
 * numbering, and the expected list.
 */
import { expect, test } from 'vitest';
import { showView } from '../../../ui/test-view.ts';
import type { JsonObject } from '../../../values/json.ts';
import { CardPage } from '../../model/card-block.ts';
import { CardView } from '../../model/card-view.ts';
import { lookPageOf } from '../look-pages.ts';
import { ThemedCardPage } from './themed-card-page.tsx';

const section = (id: number, title: string) => ({ id, type: 'section', config: { title, subtitle: '' } });
const blocks = [section(1, '价目'), section(2, '花')];
/**
 * Neither id is a block of the card, so these items must leave no trace between the two sections.
 */
const nowhere = [{ id: '__disclaimer' }, { id: '9' }];

test.each([
  [
    'begins with a section',
    { title: '自己的', items: [{ id: '1' }, ...nowhere, { id: '2' }] },
    {},
    ['价目', 'card-part-2-0'],
  ],
  [
    'goes on with one',
    { title: '价目', cont: true, items: [{ id: '1', from: 3, to: 6 }] },
    {},
    ['价目续', 'card-part-1-3'],
  ],
  ['is empty', { title: '' }, {}, ['']],
  ['is the last', { title: '尾' }, { number: 3 }, ['尾', 'card-disclaimer', '创作者卡片']],
  ['is the last, without a brand', {}, { number: 3, brand: { show: false } }, ['', 'card-disclaimer']],
  ['is the cover before all', undefined, { number: 0, count: 0 }, ['card-disclaimer', '创作者卡片']],
] as const)('a page that %s', async (_, page, { number = 1, count = 3, ...json }: JsonObject, shown) => {
  // `number` and `count` are taken out for the view, 1 of 3 by default; the rest of the row, such
  // as `brand`, goes into the card's JSON.
  const card = new CardView({ blocks, disclaimer: '先确认价格', ...json });
  // Awaited first, so that the look's page is there when the view is read right after rendering.
  await lookPageOf(card).preload();
  const place = showView(
    <ThemedCardPage
      card={card}
      page={page && new CardPage({ ...page })}
      number={Number(number)}
      count={Number(count)}
    />,
  );
  const seen = [...place.querySelectorAll<HTMLElement>('header, [data-testid^=card-part], footer > *')];
  expect(seen.map(({ dataset, textContent }) => dataset.testid ?? textContent.replace(/^Tavlo/, ''))).toEqual(
    shown,
  );
});
