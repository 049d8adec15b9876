import { expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import { paginate } from './pagination.ts';

/** For each block the indexes of the pages that show it. */
function pagesOf(blocks: readonly (readonly [type: string, config?: Json])[], layout: string) {
  const pages = paginate(
    blocks.map(([type, config = {}], index) => ({ id: index + 1, type, config })),
    layout,
  );
  return blocks.map((_, index) =>
    pages.flatMap(({ items }, page) =>
      (items as { id: string }[]).some(({ id }) => id === String(index + 1)) ? [page] : [],
    ),
  );
}

const looks = ['ticket', 'journal', 'magazine', 'polaroid'];

test.each(looks)('a page of a %s ends where its owner says so', (layout) => {
  const types = ['link', 'page_break', 'copy_text', 'page_break', 'copy_text'];
  const [first, , second, , third] = pagesOf(
    types.map((type) => [type]),
    layout,
  ).map(([page]) => page!);
  expect([first! < second!, second! < third!]).toEqual([true, true]);
});

test.each(looks)('what has room on a page of a %s stands on it, and seven photos stay together', (layout) => {
  const photos = Array.from({ length: 7 }, () => ({ image_url: '/photo' }));
  const prices = ['半日', '全天', '双机位'].map((name) => ({ name, price: '¥980' }));
  const blocks: [string, Json][] = [
    ['section', { title: '作品' }],
    ['image_grid', { images: photos, columns: 3 }],
    ['price_list', { items: prices }],
    ['image_grid', { images: photos, columns: 3 }],
  ];
  expect(pagesOf(blocks, layout)).toEqual([[1], [1], [1], [2]]);
});

test.each(looks)('a heading over nothing has no page of a %s for itself', (layout) => {
  const sections = ['作品', '价目', '档期'].map((title): [string, Json] => ['section', { title }]);
  const text: [string, Json] = ['copy_text', {}];
  expect(pagesOf([...sections, text, ['section', { title: '联系' }], text], layout)).toEqual([
    ...[[1], [1], [1], [1]],
    ...[[2], [2]],
  ]);
});

test.each(looks)('a very long picture has a page of a %s for itself', (layout) => {
  const blocks: [string, Json][] = [
    ['section', { title: '作品' }],
    ['image', { ratio: 'original', own_ratio: 0.2 }],
    ['image', { ratio: '16:9', own_ratio: 0.2 }],
    ['image', { own_ratio: 3 }],
  ];
  expect(pagesOf(blocks, layout)).toEqual([[1], [1], [2], [2]]);
});
