import { expect, test } from 'vitest';
import { text, toPng, wrap } from './drawing.ts';

test("pictures are drawn with the project's own font, whatever the machine has", async () => {
  const draw = async (weight: number) => {
    const picture = await toPng({ height: 100, elements: [text(0, 80, '约拍', { size: 80, weight })] });
    return Buffer.from(picture).toString('base64');
  };
  // Fonts of a system come in a weight or two; this one has them all.
  const weights = [100, 300, 500, 700, 900];
  expect(new Set(await Promise.all(weights.map(draw))).size).toBe(weights.length);
});

test('lines end between words, and begin with no mark', () => {
  const cases: [string, string[]][] = [
    ['一二三四五。六', ['一二三四五。', '六']],
    ['一二，ab three', ['一二，ab ', 'three']],
    ['一二三四（五六', ['一二三四', '（五六']],
    ['https://tavlo.test', ['https://t', 'avlo.test']],
    ['一\n\n二', ['一', '', '二']],
  ];
  for (const [content, lines] of cases) expect(wrap(content, 5)).toEqual(lines);
});
