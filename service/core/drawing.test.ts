import { expect, test } from 'vitest';
import { text, toPng } from './drawing.ts';

test("pictures are drawn with the project's own font, whatever the machine has", async () => {
  const draw = async (weight: number) => {
    const picture = await toPng({ height: 100, elements: [text(0, 80, '约拍', { size: 80, weight })] });
    return Buffer.from(picture).toString('base64');
  };
  // Fonts of a system come in a weight or two; this one has them all.
  const weights = [100, 300, 500, 700, 900];
  expect(new Set(await Promise.all(weights.map(draw))).size).toBe(weights.length);
});
