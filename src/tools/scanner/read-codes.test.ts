/*
 * Draws a QR code, spoils it in several ways, pastes it into a noisy photo and expects `readCodes`
 * to find its text. `codeOf` builds the code as an SVG, sharp distorts it, and `photoOf` turns the
 * whole into the raw RGBA pixels that the reader takes. A second test checks only how `decodeText`
 * turns bytes into text.
 */
import sharp, { type Sharp } from 'sharp';
import { encode } from 'uqr';
import { expect, test } from 'vitest';
import { decodeText } from './decode-text.ts';
import { readCodes } from './read-codes.ts';

const text = 'https://tavlo.test/u/alice?f=qr';

function codeOf(side: number, [dark, light] = ['black', 'white']): Sharp {
  const { data, size } = encode(text, { border: 4 });
  // Each dark dot is a square of one unit. The `viewBox` counts in dots too, border included, so
  // any `side` works.
  const dots = data.flatMap((row, y) => row.map((isDark, x) => (isDark ? `M${x} ${y}h1v1h-1z` : '')));
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${side}" height="${side}" viewBox="0 0 ${size} ${size}" shape-rendering="crispEdges"><path fill="${light}" d="M0 0h${size}v${size}H0z"/><path fill="${dark}" d="${dots.join('')}"/></svg>`;
  return sharp(Buffer.from(svg));
}

/** A grainy photo with the code somewhere in it. */
async function photoOf(code: Sharp, width = 1280, height = 720) {
  // The noise is made at a quarter of the size and then enlarged, so its grains are several pixels
  // wide: 320 by 180 becomes 1280 by 720.
  const noise = { type: 'gaussian', mean: 140, sigma: 30 } as const;
  const create = { width: width / 4, height: height / 4, channels: 3, background: 'grey', noise } as const;
  const ground = await sharp({ create }).resize(width, height).png().toBuffer();
  const { data } = await sharp(ground)
    .composite([{ input: await code.png().toBuffer(), left: Math.round(width * 0.4), top: 60 }])
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return { width, height, bytes: new Uint8ClampedArray(data) };
}

const grey = { background: 'grey' };

test.each<[string, Sharp, number?, number?]>([
  ['turned', codeOf(400).rotate(33, grey)],
  ['tilted', codeOf(400).affine([1, 0.1, 0.05, 0.75], grey)],
  ['blurred', codeOf(400).blur(4)],
  ['white on black', codeOf(400, ['white', 'black'])],
  ['small in a large photo', codeOf(130), 4000, 3000],
])('a code is read that is %s', async (_, code, width, height) => {
  expect(await readCodes(await photoOf(code, width, height))).toContain(text);
});

test('texts in older encodings are read too, also where the code names one', () => {
  expect(decodeText(Uint8Array.of(0xa7, 0x41, 0xa6, 0x6e), 28)).toBe('你好');
  expect(decodeText(Uint8Array.of(0xc4, 0xbf, 0xc2, 0xbc), 29)).toBe('目录');
  // No encoding is named from here on: valid UTF-8 is read as such, and bytes that are not valid
  // UTF-8 still give the Chinese text.
  expect(decodeText(new TextEncoder().encode('你好'))).toBe('你好');
  expect(decodeText(Uint8Array.of(0xc4, 0xe3, 0xba, 0xc3))).toBe('你好');
});
