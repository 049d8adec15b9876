/*
 * Draws cards with drawLong and reads the texts back out of the SVG, to check their colour, their
 * order and where they stand. textsIn turns the markup of one picture into a list from top to
 * bottom; draw does so for each picture of a card built from plain blocks.
 */
import { expect, test } from 'vitest';
import type { Json } from '../core/area.ts';
import type { Drawing } from '../core/drawing.ts';
import { drawLong } from './long-picture.ts';

interface Drawn {
  readonly words: string;
  readonly color: string | undefined;
  readonly x: number;
}

/** The texts in a picture from top to bottom, with their places on it. */
function textsIn({ elements }: Drawing): Drawn[] {
  const found: (Drawn & { y: number })[] = [];
  // The origins of the open groups, innermost last. A group without translate is pushed as well,
  // so that each closing tag takes off its own.
  const origins = [[0, 0]];
  const parts =
    /<g(?: transform="translate\((\S+) (\S+)\)")?[^>]*>|<\/g>|<text x="(\S+)" y="(\S+)"[^>]* fill="(\S+)"[^>]*>([^<]*)/g;
  for (const [tag, left, top, x, y, color, words = ''] of elements.join('').matchAll(parts)) {
    const [baseX = 0, baseY = 0] = origins.at(-1)!;
    if (tag === '</g>') origins.pop();
    else if (x === undefined) origins.push([baseX + Number(left ?? 0), baseY + Number(top ?? 0)]);
    else found.push({ words, color, x: baseX + Number(x), y: baseY + Number(y) });
  }
  // Rounded so that texts of one column compare as equal.
  return found.sort((a, b) => a.y - b.y).map(({ words, color, x }) => ({ words, color, x: Math.round(x) }));
}

const draw = (blocks: readonly Json[], theme: Json = {}) =>
  drawLong({
    card: { owner: { username: 'linxia' }, theme },
    blocks: blocks.map(({ type, ...config }, id) => ({
      shown: { id, type: String(type), config },
      photos: [],
    })),
    address: 'https://www.tavlo.test/c/abc',
    avatar: undefined,
  }).map(textsIn);

test('texts on the ground are as light as it is dark', () => {
  const colourOn = (dark: boolean) =>
    draw([{ type: 'section', title: '档期' }], { dark })[0]?.find(({ words }) => words === '档期')?.color;
  expect([colourOn(true), colourOn(false)]).toEqual(['#F8FAFC', '#24212A']);
});

test('a link says where it leads, and only of a hidden contact how to get it', () => {
  const [texts] = draw([
    { type: 'link', label: '作品集', href: 'https://example.com/a' },
    { type: 'link', label: '微信', contact_locked: true },
  ]);
  const words = texts!.map((one) => one.words);
  expect(words[words.indexOf('作品集') + 1]).toBe('example.com/a');
  expect(words[words.indexOf('微信') + 1]).toBe('扫码查看联系方式');
});

test('each day stands under its weekday', () => {
  const cells = Array.from({ length: 31 }, (_, day) => ({ d: `${day + 1}` }));
  const [texts] = draw([{ type: 'availability', cal: [{ label: '2026年12月', lead: 2, cells }] }]);
  const under = (name: string) => texts!.filter(({ x }) => x === texts!.find((one) => one.words === name)?.x);
  // Weeks start on Sunday, so the two leading blanks put day 1 in the third column, under 二, and
  // day 6 opens the next row under 日.
  expect(under('二').map(({ words }) => words)).toEqual(['二', '1', '8', '15', '22', '29']);
  expect(under('日').map(({ words }) => words)).toEqual(['日', '6', '13', '20', '27']);
});

test('a heading stands in the same picture as what it is about', () => {
  const counts = new Set<number>();
  // Fourteen spacers ask for 4620 to 5600 in all, which moves the heading step by step across the
  // end of the first picture.
  for (let height = 330; height <= 400; height += 5) {
    const spaces = Array.from({ length: 14 }, () => ({ type: 'spacer', height }));
    const pictures = draw([
      ...spaces,
      { type: 'section', title: '价目' },
      { type: 'copy_text', text: '私聊' },
    ]);
    const placeOf = (wanted: string) =>
      pictures.findIndex((one) => one.some(({ words }) => words === wanted));
    expect(placeOf('价目')).toBe(placeOf('私聊'));
    counts.add(placeOf('价目'));
  }
  // Both pictures must have occurred; otherwise the sweep would never have met the break, and two
  // texts not found, both at -1, would pass too.
  expect([...counts]).toEqual([0, 1]);
});
