import { expect, test } from 'vitest';
import { CardBlock } from '../model/card-block.ts';
import { rowsOf } from './block-rows.ts';

/** "f" full, "h" half, "t" third, "l" a link over the whole width, "p" a page break; "-" is an empty place. */
const widths: Readonly<Record<string, string | undefined>> = { h: 'half', t: 'third', l: 'full' };
const types: Readonly<Record<string, string | undefined>> = { l: 'link', p: 'page_break' };

test.each([
  ['', '', ''],
  ['h', 'h-', 'h-'],
  ['tttt', 'ttt t--', 'ttt t--'],
  ['ht', 'h- t--', 'h- t--'],
  ['th', 'th-', 'th-'],
  ['fhhhtthf', 'f hh h- tth f', 'f hh h- tth f'],
  ['lll', 'l l l', 'll l-'],
  ['tlfp', 't-- l f', 'tl- f'],
])('%s', (sketch, classic, portfolio) => {
  const blocks = [...sketch].map(
    (letter) => new CardBlock({ letter, width: widths[letter], type: types[letter] ?? 'text' }),
  );
  const rows = (isPortfolio: boolean) =>
    rowsOf(blocks, { isPortfolio })
      .map(({ cells }) => cells.map((cell) => cell?.json.letter ?? '-').join(''))
      .join(' ');
  expect([rows(false), rows(true)]).toEqual([classic, portfolio]);
});
