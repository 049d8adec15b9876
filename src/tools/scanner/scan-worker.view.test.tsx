/*
 * Draws a QR code on a transparent canvas, once in black and once in white, and expects the real
 * worker to read both from the picture file.
 */
import { encode } from 'uqr';
import { expect, test } from 'vitest';
import { WorkerCalls } from '../../platform/worker-calls.ts';
import type { ScanFunctions } from './scan-worker.ts';

const worker = new WorkerCalls<ScanFunctions>(
  () => new Worker(new URL('./scan-worker.ts', import.meta.url), { type: 'module' }),
);

test.each(['black', 'white'])(
  'a %s code without a ground of its own is read from its picture',
  async (colour) => {
    const { data, size } = encode('https://tavlo.test/u/alice', { border: 4 });
    const canvas = new OffscreenCanvas(size * 8, size * 8);
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = colour;
    for (const [y, row] of data.entries())
      for (const [x, isDark] of row.entries()) if (isDark) pen.fillRect(x * 8, y * 8, 8, 8);
    // Without options this makes a PNG, which keeps the transparency. The worker's second try on
    // black is skipped for JPEG files.
    const picture = await canvas.convertToBlob();
    expect(await worker.call('scanQrFromImageFile', [picture, 1600])).toEqual(['https://tavlo.test/u/alice']);
  },
);
