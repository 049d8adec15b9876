/*
 * Draws sample pictures directly, without a service, and checks the finished bytes: that a long
 * mark leaves the picture's proportions alone, and that part, mirror and turn are applied in the
 * right order.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { samplePictures } from '../samples/pictures.ts';
import { sampleBytes } from '../samples/sample-bytes.ts';
import { readGrey } from '../uploads/similar/grey-picture.ts';
import { drawPicture } from './draw-picture.ts';

test('the longest name still fits into the corner of a tall picture', async () => {
  const { id: sample } = samplePictures.find(({ title }) => title === '月下持剑')!;
  // The mark has 48 characters. The thumb is 540 by 720, so a letter is at most 540 / 50 = 10.8
  // high and the text's box at most 530 wide, which still fits.
  const picture = { id: 'any', sample, width: 6000, height: 8000, mark: `Tavlo · ${'南'.repeat(40)}` };
  for (const size of ['thumb', 'standard']) {
    const drawn = await drawPicture(picture, size);
    const { width = 0, height = 0 } = await sharp(drawn!.content as Uint8Array).metadata();
    expect(width / height).toBeCloseTo(0.75, 2);
  }
});

test('a part of a sample is mirrored before its maker turns it, in each size', async () => {
  const { id: sample, width, height } = samplePictures.find(({ title }) => title === '月下持剑')!;
  const part = { left: width / 4, top: 0, width: (width * 3) / 4, height: (height * 3) / 4 };
  const cut = await sharp(await sampleBytes(sample, 'standard'))
    .extract(part)
    .png()
    .toBuffer();
  // Each step gets a buffer of its own, because in a single chain the library would not keep the
  // order in which the steps are written.
  const mirrored = await sharp(cut).flop().png().toBuffer();
  const expected = await readGrey(await sharp(mirrored).rotate(90).png().toBuffer());
  const view = { left: 0.25, top: 0, share: 0.75, isMirrored: true };
  // A quarter turn swaps the sides, so the part's height becomes the picture's width.
  const picture = { id: 'any', sample, view, turns: 1, width: part.height, height: part.width };
  for (const size of ['low-card', 'thumb', 'standard']) {
    const drawn = await drawPicture(picture, size);
    const levels = await readGrey(drawn!.content as Uint8Array);
    const apart = levels.reduce((sum, level, place) => sum + Math.abs(level - expected[place]!), 0);
    // Scaling and JPEG change single values a little, so the average distance in grey levels is
    // limited instead of asking for equal bytes.
    expect(apart / levels.length).toBeLessThan(2);
  }
});
