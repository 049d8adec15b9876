import sharp from 'sharp';
import { expect, test } from 'vitest';
import { box, roomOf, text, toPng, wrap } from './drawing.ts';

test("pictures are drawn with the project's own font, whatever the machine has", async () => {
  const draw = async (content: string, weight: number) => {
    const picture = await toPng({ height: 100, elements: [text(0, 80, content, { size: 80, weight })] });
    return Buffer.from(picture).toString('base64');
  };
  // Fonts of a system have one or two weights; the project's fonts have all of them.
  const weights = [100, 300, 500, 700, 900];
  for (const content of ['约拍', 'Tavlo', '2027']) {
    const drawn = await Promise.all(weights.map((weight) => draw(content, weight)));
    expect([content, new Set(drawn).size]).toEqual([content, weights.length]);
  }
});

/** The size of what is drawn for a text, without the white around it. */
async function inkOf(content: string, size: number) {
  const picture = await toPng({ height: 100, elements: [text(20, 70, content, { size, weight: 900 })] });
  const { info } = await sharp(picture).trim().toBuffer({ resolveWithObject: true });
  return info;
}

test('a text is as wide as it is taken for', async () => {
  const texts = [
    'COMICUP SHANGHAI WINTER 2027',
    'the quick brown fox jumps',
    '(10:00–10:30) @É+%&?',
    '约拍，漫展',
  ];
  for (const content of texts) {
    const { width } = await inkOf(content, 50);
    const share = width / (roomOf(content) * 50);
    expect([content, share > 0.92 && share <= 1]).toEqual([content, true]);
  }
});

test('emoji and signs are drawn on every machine, with no box for the shade of a skin', async () => {
  const darkAt = async (content: string, left: number, width = 8) => {
    const picture = await toPng({ height: 100, elements: [text(0, 80, content, { size: 80 })] });
    const part = await sharp(picture).extract({ left, top: 58, width, height: 8 }).toBuffer();
    return 255 - (await sharp(part).stats()).channels[0]!.mean;
  };
  // Both signs are dark in the middle. The box that stands for a missing character is not.
  expect(await darkAt('📷', 47)).toBeGreaterThan(200);
  expect(await darkAt('✦', 30)).toBeGreaterThan(200);
  expect(await darkAt('👍🏽', 110, 100)).toBe(0);
  // That box is as high as a line; these characters of (๑•̀ㅂ•́)و and its like are low.
  for (const low of ['๑', 'ω', 'ᗜ', '•̀'])
    expect([low, (await inkOf(low, 80)).height < 60]).toEqual([low, true]);
  expect(await darkAt('𓆩', 0, 200)).toBe(0);
});

test('a gradient keeps all its colours', async () => {
  const stops = '<stop stop-color="#FDE2E4"/><stop offset="1" stop-color="#2A2150"/>';
  const gradient = `<linearGradient id="a" y2="1">${stops}</linearGradient>`;
  const picture = await toPng({ height: 400, elements: [gradient, box(0, 0, 1080, 400, 'url(#a)')] });
  const { data } = await sharp(picture).raw().toBuffer({ resolveWithObject: true });
  const colours = new Set(Array.from({ length: data.length / 3 }, (_, at) => data.readUIntBE(at * 3, 3)));
  expect(colours.size).toBeGreaterThan(256);
});

test('lines end between words, and begin with no mark', () => {
  const cases: [string, string[]][] = [
    ['一二三四五。六', ['一二三四五。', '六']],
    ['一二，ab three', ['一二，ab ', 'three']],
    ['一二三四（五六', ['一二三四', '（五六']],
    ['https://tavlo.test', ['https://ta', 'vlo.test']],
    ['一\n\n二', ['一', '', '二']],
    ['一二三四👩‍👩‍👧🇨🇳', ['一二三四', '👩‍👩‍👧🇨🇳']],
  ];
  for (const [content, lines] of cases) expect(wrap(content, 5)).toEqual(lines);
});
