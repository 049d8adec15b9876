/*
 * Compares the division found in a picture with the parts that the picture was made from. Most
 * tests pass a list of rectangles to drawCollage, and one puts sample photos together instead. The
 * pixels go through layoutOf, and its cells, or its rows turned into rectangles by rectsOfRow, are
 * held against the same list. Where gutters are involved, trimSolidBorders then cuts the frame off
 * before areas are compared. The last two tests need no pixels: they check how typed counts are
 * read and how they are laid over rows found before.
 */
import { readdirSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import sharp from 'sharp';
import { expect, test } from 'vitest';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { countsOf, parseRowCounts, rectsOfRow, rowsWithCounts } from './collage-layout.ts';
import { trimSolidBorders } from './solid-borders.ts';
import { drawCollage, layoutOf, partsInRows, readerOf } from './test-collage.ts';
import { withoutStrips } from './without-strips.ts';

const rect = (x: number, y: number, w: number, h: number): PixelRect => ({ x, y, w, h });

/**
 * Both lists below cover these 300 by 200 pixels without a gap, so they can serve as the drawing
 * and as the expected answer.
 */
const [width, height] = [300, 200];
const oneOverTwo = [rect(0, 0, 300, 100), rect(0, 100, 150, 100), rect(150, 100, 150, 100)];
const tallBesideTwo = [rect(0, 0, 150, 200), rect(150, 0, 150, 100), rect(150, 100, 150, 100)];

test('pictures are found where they meet, also when one spans several others', () => {
  const rows = layoutOf(drawCollage({ width, height, parts: partsInRows(width, height, [2, 3], 0) })).rows;
  expect(rows).toEqual([
    { top: 0, bottom: 100, columnBounds: [0, 150, 300] },
    { top: 100, bottom: 200, columnBounds: [0, 100, 200, 300] },
  ]);
  for (const parts of [oneOverTwo, tallBesideTwo])
    expect(layoutOf(drawCollage({ width, height, parts })).cells).toEqual(parts);
  // One photo has no inner edge to find. The answer is then two rows of two, with no cells, rather
  // than a single piece.
  const photo = layoutOf(drawCollage({ width, height, parts: [rect(0, 0, 300, 200)] }));
  expect([countsOf(photo.rows), photo.cells]).toEqual([[2, 2], []]);
});

test('in a large picture the edges are exact, and no line of a neighbour stays', () => {
  // These hide the sizes at the top of the file. Both are odd, so a half falls between two pixels
  // (1801 / 2 = 900.5) and a bound that is off by one shows up.
  const [width, height] = [1801, 1337];
  const rows = partsInRows(width, height, [2, 3], 0);
  const found = layoutOf(drawCollage({ width, height, parts: rows, seed: 3 })).rows;
  expect(found.flatMap(rectsOfRow)).toEqual(rows);
  // The parts fill the picture exactly: 801 + 1000 = 1801 across and 577 + 760 = 1337 down.
  const parts = [rect(0, 0, 801, 1337), rect(801, 0, 1000, 577), rect(801, 577, 1000, 760)];
  expect(layoutOf(drawCollage({ width, height, parts, seed: 3 })).cells).toEqual(parts);
});

/**
 * The nearer of the two far edges minus the farther of the two near edges, for each direction.
 * Each factor is held at 0 by itself, because two negative differences would otherwise multiply
 * into a positive area for rectangles that don't touch.
 */
const sharedArea = (one: PixelRect, other: PixelRect) =>
  Math.max(0, Math.min(one.x + one.w, other.x + other.w) - Math.max(one.x, other.x)) *
  Math.max(0, Math.min(one.y + one.h, other.y + other.h) - Math.max(one.y, other.y));

const wide = { width: 480, height: 360 };
/**
 * One tall photo beside two stacked ones. Halves are rounded down: with a gutter of 3, w is 238
 * and h is 178, so the right column ends at 479 and one column of ground is left at the picture's
 * edge.
 */
const sideBySide = (gutter: number): PixelRect[] => {
  const [w, h] = [Math.floor((480 - gutter) / 2), Math.floor((360 - gutter) / 2)];
  return [rect(0, 0, w, 360), rect(w + gutter, 0, w, h), rect(w + gutter, h + gutter, w, h)];
};

test.each([0, 3, 6, 12, 20])(
  'with %i px between them, each photo comes out alone and no gutter does',
  (gutter) => {
    const collages = [
      partsInRows(480, 360, [2, 2], gutter),
      partsInRows(480, 360, [2, 3], gutter, gutter / 2),
      partsInRows(480, 360, [1, 2], gutter),
      sideBySide(gutter),
    ];
    for (const [index, parts] of collages.entries())
      for (const ground of [
        [255, 255, 255],
        [196, 60, 92],
      ] as const) {
        // The seed differs for all eight pairs of shape and ground: 255, 262, 269 and 276 on
        // white, 60, 67, 74 and 81 on the other. The gutter doesn't change it.
        const pixels = drawCollage({ ...wide, parts, ground, texture: 0.6, seed: index * 7 + ground[1] });
        const { rows, cells } = layoutOf(pixels);
        // Cells go before rows: they are filled only when the pictures don't form plain rows.
        const found = cells.length > 0 ? cells : rows.flatMap(rectsOfRow);
        const pieces = found.map((cell) => {
          // The trimmed rectangle counts from the corner of its cell, so the cell's position is
          // added to get back to the pixels of the whole picture.
          const { x, y, w, h } = trimSolidBorders(cell, readerOf(pixels));
          return rect(cell.x + x, cell.y + y, w, h);
        });
        // A gutter that came out as a piece of its own would make this list too long.
        expect(pieces).toHaveLength(parts.length);
        for (const part of parts) {
          // The area is tested both ways. A piece over two equal photos covers all of either one
          // and passes here, but each photo is only half of it, which fails the 0.8 below.
          const piece = pieces.find((one) => sharedArea(one, part) > 0.9 * part.w * part.h);
          expect(piece && sharedArea(piece, part)).toBeGreaterThan(0.8 * piece!.w * piece!.h);
        }
      }
  },
);

test('a strip at the edge of a photo, such as the side of a table, stays with it', () => {
  const [left, ...others] = sideBySide(12);
  // It lies on the lowest 24 lines of the left photo, since 336 + 24 = 360. Taken for a picture,
  // it would make a fourth cell.
  const table = { ...left!, y: 336, h: 24 };
  const { cells } = layoutOf(drawCollage({ ...wide, parts: [left!, table, ...others], texture: 0.6 }));
  expect(cells).toHaveLength(3);
  expect(cells[0]).toMatchObject({ y: 0, h: 360 });
});

test('a gutter goes whole, however restless a small file has made it', async () => {
  const parts = [rect(0, 0, 234, 360), rect(246, 0, 234, 360)];
  const { bytes, ...size } = drawCollage({ ...wide, parts, texture: 3 });
  // Going through JPEG blurs the gutter's edges and adds noise to it. The format has no alpha
  // channel, so ensureAlpha below restores the four bytes per pixel that the reader is given
  // elsewhere.
  const file = await sharp(bytes, { raw: { ...size, channels: 4 } })
    .jpeg({ quality: 80 })
    .toBuffer();
  const pixels = { ...size, bytes: new Uint8ClampedArray(await sharp(file).ensureAlpha().raw().toBuffer()) };
  // The cell begins with the gutter, which runs from 234 to 246. Exactly those 12 columns must go,
  // leaving 246 - 12 = 234.
  expect(trimSolidBorders(rect(234, 0, 246, 360), readerOf(pixels))).toMatchObject({ x: 12, w: 234 });
});

test('strips between two photos go to the one that they go on into, however many there are', () => {
  const [upper, lower] = [rect(0, 0, 480, 200), rect(0, 200, 480, 160)];
  // The strips and the rest add up to the lower photo: 12 + 14 + 134 = 160 lines from 200 on. Both
  // must therefore join what is below them, and the upper photo must not grow.
  const strips = [rect(0, 200, 480, 12), rect(0, 212, 480, 14)];
  const rest = rect(0, 226, 480, 134);
  // The strips show only along two thirds of the photo's width.
  const shelves = strips.map((strip) => ({ ...strip, w: 320 }));
  const pixels = drawCollage({ ...wide, parts: [upper, lower, ...shelves], texture: 0.6 });
  expect(withoutStrips(pixels, [upper, ...strips, rest])).toEqual([upper, lower]);
});

/** A collage of real photos: sky, sand, leaves, lights in the rain. */
async function collageOfPhotos(parts: readonly PixelRect[], first: number) {
  const folder = new URL('../../../service/samples/', import.meta.url);
  const photos = readdirSync(folder).filter((name) => name.endsWith('standard.webp'));
  const layers = parts.map(async ({ x, y, w, h }, index) => {
    // Steps of three through the samples, starting over at the end of the list. Another start
    // gives another set of photos for the same shape.
    const photo = fileURLToPath(new URL(photos[(first + index * 3) % photos.length]!, folder));
    // With both sides given, sharp fills the box and crops what is left over, so no ground shows
    // within a part.
    return { left: x, top: y, input: await sharp(photo).resize(w, h).toBuffer() };
  });
  const { data, info } = await sharp({ create: { width: 720, height: 600, channels: 3, background: '#fff' } })
    .composite(await Promise.all(layers))
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  return { width: info.width, height: info.height, bytes: new Uint8ClampedArray(data) };
}

test('what photos show does not divide them', async () => {
  const shapes = [
    partsInRows(720, 600, [2, 3], 12),
    partsInRows(720, 600, [1, 2], 12, 12),
    [rect(0, 0, 354, 600), rect(366, 0, 354, 294), rect(366, 306, 354, 294)],
    partsInRows(720, 600, [2, 3], 0),
  ];
  // Each of the four shapes gets three starts. Adding the index keeps all twelve starts different,
  // from 0 to 13.
  const collages = shapes.flatMap((parts, index) =>
    [0, 5, 10].map((first) => ({ parts, first: first + index })),
  );
  // With shorelines that are sharp along a part of the photo, between two edges of the other row.
  const shores = [
    { counts: [2, 3], first: 5 },
    { counts: [2, 2], first: 13 },
    { counts: [3, 2], first: 10 },
  ].map(({ counts, first }) => ({ parts: partsInRows(720, 600, counts, 0), first }));
  for (const { parts, first } of [...collages, ...shores]) {
    const { rows, cells } = layoutOf(await collageOfPhotos(parts, first));
    const pieces = cells.length > 0 ? cells : rows.flatMap(rectsOfRow);
    expect(pieces).toHaveLength(parts.length);
    // Frames aren't trimmed here, so a piece may still hold some gutter. Only the photo's share of
    // the piece is tested, and the equal number of pieces above guards against photos that were
    // joined.
    for (const part of parts)
      expect(pieces.some((one) => sharedArea(one, part) > 0.8 * one.w * one.h)).toBe(true);
  }
});

test('what is tiny, narrow or long has an answer, and its parts lie within it', () => {
  for (const [w, h] of [
    [20, 20],
    [1, 1],
    [900, 12],
    [3, 400],
  ] as const) {
    const { rows, cells } = layoutOf(
      drawCollage({ width: w, height: h, parts: [rect(0, 0, w, h)], texture: 1 }),
    );
    const layout = { width: w, height: h, rows, cells };
    // Thirty rows of five are more parts than these pictures have lines or columns to give. At a
    // width of 3 the bounds are 0, 1, 1, 2, 2, 3; the second column would be empty, and becomes
    // one pixel wide at 0.
    const many = rowsWithCounts(
      layout,
      Array.from({ length: 30 }, () => 5),
    );
    for (const { x, y, w: wide, h: high } of [...rows, ...many].flatMap(rectsOfRow))
      expect(x >= 0 && y >= 0 && wide > 0 && high > 0 && x + wide <= w && y + high <= h).toBe(true);
  }
});

test('of a solid frame 6 % go on each side, and two lines always stay', () => {
  const framed = drawCollage({ width: 100, height: 50, parts: [rect(10, 10, 80, 30)], texture: 1 });
  // The frame is 10 px wide, but only 6 of 100 columns and 3 of 50 lines go on each side: 100 - 12
  // = 88 and 50 - 6 = 44.
  expect(trimSolidBorders(rect(0, 0, 100, 50), readerOf(framed))).toEqual(rect(6, 3, 88, 44));
  // Two lines of the picture above are left at the top.
  const cutLate = drawCollage({
    width: 100,
    height: 50,
    parts: [rect(0, 0, 100, 2), rect(10, 10, 80, 30)],
    texture: 1,
  });
  expect(trimSolidBorders(rect(0, 0, 100, 50), readerOf(cutLate))).toEqual(rect(6, 3, 88, 44));
  const plain = drawCollage({ width: 60, height: 9, parts: [] });
  // All of it is solid. Of the 40 columns two go on each side; of the 5 lines two go above and one
  // below, so that two stay.
  expect(trimSolidBorders(rect(10, 2, 40, 5), readerOf(plain))).toEqual(rect(2, 2, 36, 2));
  expect(trimSolidBorders(rect(0, 0, 1, 2), readerOf(plain))).toEqual(rect(0, 0, 1, 2));
});

// Full-width digits count as plain ones, anything else separates, and leading zeros vanish. The
// refused texts each break one limit: a total below 2, a count of 0 or above 20, more than 30
// rows, or more than 300 pictures (16 × 20 = 320).
test.each([
  ['2,3', [2, 3]],
  ['４，４ 和 007+3', [4, 4, 7, 3]],
  ['', undefined],
  ['1', undefined],
  ['3,0', undefined],
  ['3,21', undefined],
  [`3,${'9'.repeat(30)}`, undefined],
  ['2,'.repeat(31), undefined],
  ['20,'.repeat(16), undefined],
])('pictures in each row, typed as "%s"', (text, counts) => {
  expect(parseRowCounts(text)).toEqual(counts);
});

test('rows keep their heights while their number stays; another number divides the whole evenly', () => {
  const rows = [
    { top: 0, bottom: 120, columnBounds: [0, 140, 300] },
    { top: 120, bottom: 190, columnBounds: [0, 300] },
  ];
  const layout = { width, height, rows, cells: [] };
  // The same counts must give back the very same array, so uneven columns such as 140 and 160
  // survive.
  expect(rowsWithCounts(layout, [2, 1])).toBe(rows);
  // Two rows again, so the heights of 120 and 70 stay, while the columns become equal parts of
  // 300.
  expect(rowsWithCounts(layout, [3, 2])).toEqual([
    { top: 0, bottom: 120, columnBounds: [0, 100, 200, 300] },
    { top: 120, bottom: 190, columnBounds: [0, 150, 300] },
  ]);
  // Three counts no longer match two rows. The height is shared out anew, with 66.67 and 133.33
  // rounded to 67 and 133.
  expect(rowsWithCounts(layout, [1, 1, 1]).map(({ top, bottom }) => [top, bottom])).toEqual([
    [0, 67],
    [67, 133],
    [133, 200],
  ]);
});
