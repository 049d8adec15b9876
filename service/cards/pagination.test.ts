import { expect, test } from 'vitest';
import { paginate } from './pagination.ts';

test.each(['ticket', 'journal', 'magazine', 'polaroid'])(
  'a page of a %s ends where its owner says so',
  (layout) => {
    const types = ['link', 'page_break', 'copy_text', 'page_break', 'copy_text'];
    const pages = paginate(
      types.map((type, index) => ({ id: index + 1, type, config: {} })),
      layout,
    );
    const pageOf = (id: string) =>
      pages.findIndex(({ items }) => (items as { id: string }[]).some((item) => item.id === id));
    const [first, second, third] = ['1', '3', '5'].map(pageOf);
    expect([first! < second!, second! < third!]).toEqual([true, true]);
  },
);
