import sharp from 'sharp';
import { expect, test } from 'vitest';
import { samplePictures } from '../samples/pictures.ts';
import { drawPicture } from './draw-picture.ts';

test('the longest name still fits into the corner of a tall picture', async () => {
  const { id: sample } = samplePictures.find(({ title }) => title === '月下持剑')!;
  const picture = { id: 'any', sample, width: 6000, height: 8000, mark: `Tavlo · ${'南'.repeat(40)}` };
  for (const size of ['thumb', 'standard']) {
    const drawn = await drawPicture(picture, size);
    const { width = 0, height = 0 } = await sharp(drawn!.content as Uint8Array).metadata();
    expect(width / height).toBeCloseTo(0.75, 2);
  }
});
