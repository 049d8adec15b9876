/*
 * Checks how sent pictures are recognised, queued and cleared from memory. One test disguises a
 * drawing as a picture, one drives the queue by hand with promises that it ends itself, and one
 * looks at sharp's cache after a photo was encoded anew. Files lie in temporary folders, removed
 * when their test finishes.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import sharp from 'sharp';
import { expect, onTestFinished, test } from 'vitest';
import { drawInTurn, readMetadata, withoutTraces } from './picture-files.ts';

test('a drawing that somebody sends is no picture, and is not opened', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-pictures-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'a.png');
  // The name ends in .png, but readMetadata goes by the first bytes, and answers undefined instead
  // of throwing.
  writeFileSync(path, '<svg xmlns="http://www.w3.org/2000/svg"><text y="40">约拍</text></svg>');
  expect(await readMetadata(path)).toBe(undefined);
});

test('two pictures are drawn at a time, and one large one, also after one that failed', async () => {
  const begun: string[] = [];
  const ends: Record<string, () => void> = {};
  const draw = (name: string, pixels: number) =>
    drawInTurn(pixels, () => {
      begun.push(name);
      return new Promise<void>((end, fail) => {
        ends[name] = name === 'damaged' ? () => fail(new Error(name)) : end;
      });
    });
  const large = 100_000_000;
  // "damaged" and "large" take both places. "larger" has to wait for "large", so "small" overtakes
  // it once "damaged" fails.
  const drawn = [draw('damaged', 1), draw('large', large), draw('larger', large), draw('small', 1)];
  // Attached before the loop, or the failure of "damaged" would be an unhandled rejection.
  const all = Promise.allSettled(drawn);
  // Waiting promise callbacks run before setImmediate, so the next drawing has begun by then.
  const settle = () => new Promise(setImmediate);
  const order = ['damaged', 'large', 'small', 'larger'];
  for (const [index, name] of order.entries()) {
    await settle();
    expect(begun).toEqual(order.slice(0, index + 2));
    ends[name]!();
  }
  expect((await all).map(({ status }) => status)).toEqual([
    'rejected',
    'fulfilled',
    'fulfilled',
    'fulfilled',
  ]);
});

test('of a progressive photo nothing stays in memory', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tavlo-pictures-'));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const path = join(folder, 'a.jpg');
  const create = { width: 100, height: 100, channels: 3, background: '#a33' } as const;
  const { size } = await sharp({ create }).jpeg({ progressive: true }).toFile(path);
  await withoutTraces({ path, size });
  expect(sharp.cache().items.current).toBe(0);
});
