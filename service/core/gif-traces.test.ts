/*
 * Adds a place to an animated GIF in three spots and checks that cutting gives back the original
 * bytes, or `undefined` for a truncated file.
 */
import sharp from 'sharp';
import { expect, test } from 'vitest';
import { cutGifTraces } from './gif-traces.ts';

const extension = (kind: number, ...blocks: string[]) =>
  Buffer.concat([
    Buffer.of(0x21, kind),
    ...blocks.map((block) => Buffer.concat([Buffer.of(block.length), Buffer.from(block, 'latin1')])),
    Buffer.of(0),
  ]);

test('a GIF that moves goes on as it did, without what says where it was taken', async () => {
  const frames = ['#d02020', '#2040d0'].map((background) =>
    sharp({ create: { width: 20, height: 10, channels: 3, background } })
      .png()
      .toBuffer(),
  );
  const gif = await sharp(await Promise.all(frames), { join: { animated: true } })
    .gif({ delay: [300, 700], loop: 3 })
    .toBuffer();
  const place = '30.25N 120.16E';
  const traces = [extension(0xfe, place), extension(0xff, 'XMP DataXMP', place, place)];
  // The traces must go behind the global colour table, which exists if the top bit is set: 7 in
  // the low bits means 3 << 8 = 768 bytes.
  const head = 13 + (gif[10]! & 0x80 ? 3 << ((gif[10]! & 7) + 1) : 0);
  const taken = Buffer.concat([gif.subarray(0, head), ...traces, gif.subarray(head), Buffer.from(place)]);

  const cut = cutGifTraces(taken)!;
  expect(cut.equals(gif)).toBe(true);
  expect(await sharp(cut, { animated: true }).metadata()).toMatchObject({
    pages: 2,
    delay: [300, 700],
    loop: 3,
  });
  // Removes the 14 bytes of the appended place and the last 26 of the GIF, with its end mark.
  expect(cutGifTraces(taken.subarray(0, taken.length - 40))).toBeUndefined();
});
