/*
 * Checks how pages are gathered into tabs, what the tabs are called and where they stop.
 */
import { expect, test } from 'vitest';
import { CardPage } from '../../model/card-block.ts';
import { pageTabsOf } from './page-tabs.ts';

test('pages that begin something have a tab, six at the most', () => {
  const pages = [
    { role: 'cover', title: '首页' },
    { cont: true, title: '首页' },
    { title: '价 目表' },
    { title: ' \n ' },
    { title: '👩‍👩‍👧花期' },
    ...['五', '六', '七'].map((title) => ({ title })),
  ].map((json) => new CardPage(json));
  // The blank title at place 3 falls back to its number, '4'. The last page, at place 7, would
  // need a seventh tab and gets none.
  expect(pageTabsOf(pages).map(({ label, pages }) => [label, ...pages])).toEqual([
    ['名片', 0, 1],
    ['价目', 2],
    ['4', 3],
    ['👩‍👩‍👧花', 4],
    ['五', 5],
    ['六', 6],
  ]);
  expect(pageTabsOf([new CardPage({ cont: true, title: '续页' })])).toEqual([{ label: '续页', pages: [0] }]);
});
