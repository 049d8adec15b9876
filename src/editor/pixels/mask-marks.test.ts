/*
 * Checks, pixel by pixel and without a canvas, what a mark leaves of the picture below it. The
 * leak tests draw two pictures that differ only in a secret place, put the same marks on both and
 * compare the visible results, so whatever still differs came from the secret. The other tests
 * probe single pixels around marks and strokes, the size of mosaic blocks, and edges that yield no
 * mark. `maskMarkOf` makes a mark from edges or a stroke, and `applyMaskMark` then changes the
 * drawn bytes in place through `editPixels`.
 */
import { expect, test } from 'vitest';
import { copyRgbaRegion, type RgbaPixels } from '../../images/pixels/pixel-rect.ts';
import { gaussBoxSizes } from './blur-fill.ts';
import type { BrushStroke } from './brush-coverage.ts';
import type { Edges, EditablePixels } from './editable-pixels.ts';
import {
  applyMaskMark,
  covers,
  type MaskEffect,
  type MaskParams,
  maskMarkOf,
  maskSteps,
} from './mask-mark.ts';

const solid: MaskParams = { effect: 'solid', block: 24, blur: 20, color: '#102030' };
const mosaic: MaskParams = { ...solid, effect: 'mosaic' };
const blur: MaskParams = { ...solid, effect: 'blur' };

type Colour = (x: number, y: number) => readonly [red: number, green: number, blue: number, alpha: number];

function draw(width: number, height: number, colour: Colour): RgbaPixels {
  const bytes = new Uint8ClampedArray(width * height * 4);
  for (let pixel = 0; pixel < width * height; pixel++) {
    bytes.set(colour(pixel % width, Math.floor(pixel / width)), pixel * 4);
  }
  return { width, height, bytes };
}

/**
 * Writes go straight into the bytes of `whole`, so a test looks at that same picture after the
 * mark.
 */
function editPixels(whole: RgbaPixels): EditablePixels {
  const { width, height, bytes } = whole;
  return {
    width,
    height,
    read: (rect) => copyRgbaRegion(whole, rect),
    write: ({ x, y, w, h }, part) => {
      for (let line = 0; line < h; line++) {
        // Lines are packed tightly in the part but lie a whole picture width apart in `bytes`, so
        // they are copied one by one.
        bytes.set(part.bytes.subarray(line * w * 4, (line + 1) * w * 4), (x + width * (y + line)) * 4);
      }
    },
  };
}

const isWithin = ([left, top, right, bottom]: Edges, x: number, y: number) =>
  x >= left && x < right && y >= top && y < bottom;

/** Two pictures that differ only in one place, where each is the other's negative. */
function twins(size: readonly [number, number], secret: Edges, square: number, alpha = 255) {
  return [0, 1].map((side) =>
    draw(...size, (x, y) => {
      // `side` shifts the chequerboard by one square, so a square that is 0 in one picture is 255
      // in the other.
      const isDark = (Math.floor(x / square) + Math.floor(y / square) + side) % 2 === 0;
      const level = isWithin(secret, x, y) ? (isDark ? 0 : 255) : (x * 7 + y * 3) % 256;
      return [level, level, 255 - level, alpha];
    }),
  ) as [RgbaPixels, RgbaPixels];
}

/** The largest visible difference in any channel. */
function difference(one: RgbaPixels, other: RgbaPixels): number {
  let most = 0;
  // Colours count by their alpha: 200 at alpha 90 shows as 70.6, and at alpha 0 as nothing.
  const seen = ({ bytes }: RgbaPixels, at: number) =>
    at % 4 === 3 ? bytes[at]! : (bytes[at]! * bytes[at - (at % 4) + 3]!) / 255;
  for (let at = 0; at < one.bytes.length; at++) {
    most = Math.max(most, Math.abs(seen(one, at) - seen(other, at)));
  }
  return most;
}

const size = [1080, 400] as const;
const places: Readonly<Record<string, Edges>> = {
  middle: [300, 100, 540, 240],
  corner: [0, 0, 200, 120],
  edge: [960, 150, 1080, 330],
  'whole width': [0, 280, 1080, 400],
};

for (const [place, secret] of Object.entries(places)) {
  // After the settings come the size of the secret squares and the largest difference allowed.
  // Squares of one pixel average out within a block, which leaves the mosaic a rounding step of 1;
  // the blur may differ by 7.65 levels.
  test.each([
    ['solid', solid, 8, 0],
    ['mosaic of blocks with the same average', mosaic, 1, 1],
    ['blur', blur, 8, 255 * 0.03],
  ] as const)(`nothing of what lay under a mark is left: ${place}, %s`, (_, params, square, most) => {
    for (const alpha of [255, 90]) {
      const pictures = twins(size, secret, square, alpha);
      const mark = maskMarkOf(secret, params, pictures[0])!;
      for (const picture of pictures) applyMaskMark(editPixels(picture), mark);
      expect(difference(...pictures)).toBeLessThanOrEqual(most);
    }
  });
}

test('what a colour hides is not in the blur and the mosaic that were beside it before', () => {
  // The hidden place is black in one picture and white in the other.
  const pictures = twins(size, [300, 100, 540, 240], 5000);
  // The blur stops one pixel before the hidden place and the mosaic two rows above it, near enough
  // to mix in its pixels. Both precede the colour in this list, so the test rests on what
  // `maskSteps` makes of it.
  const marks = [
    maskMarkOf([150, 100, 299, 240], blur, pictures[0])!,
    maskMarkOf([290, 20, 550, 98], mosaic, pictures[0])!,
    maskMarkOf([300, 100, 540, 240], solid, pictures[0])!,
  ];
  for (const picture of pictures) {
    for (const mark of maskSteps(marks)) applyMaskMark(editPixels(picture), mark);
  }
  expect(difference(...pictures)).toBe(0);
});

test.each(Object.keys(covers) as MaskEffect[])(
  'what looks the same over black and white counts as a colour, and nothing else: %s',
  (effect) => {
    // An average of plain black stays black and one of plain white stays white, so an effect that
    // mixes the pixels below gives two different fills.
    const [dark, light] = [0, 255].map((level) => {
      const picture = draw(200, 100, () => [level, level, level, 255]);
      return covers[effect].paint(editPixels(picture), { x: 20, y: 20, w: 60, h: 40 }, { ...solid, effect });
    });
    expect(covers[effect].isColour).toBe(dark!.join() === light!.join());
  },
);

test('a mark drawn on a small form covers the same place of the large one, and leaves the rest alone', () => {
  const secret: Edges = [1201, 402, 1803, 797];
  const pictures = twins([4320, 1600], secret, 1);
  // The mark is painted into these same bytes, so the comparison at the end needs a copy from
  // before.
  const untouched = pictures[0].bytes.slice();
  // The edges lie between pixels of the smaller copy on the screen.
  const drawn = secret.map((edge) => edge / 4) as unknown as Edges;
  const mark = maskMarkOf(drawn, solid, { width: 1080, height: 400 })!;
  for (const picture of pictures) applyMaskMark(editPixels(picture), mark);
  expect(difference(...pictures)).toBe(0);
  const { width, bytes } = pictures[0];
  // Each point lies 11 to 13 pixels beyond one edge of the secret, which leaves the mark room to
  // round outward a little.
  for (const [x, y] of [
    [1190, 600],
    [1815, 600],
    [1500, 390],
    [1500, 810],
  ] as const) {
    const at = (y * width + x) * 4;
    expect([...bytes.slice(at, at + 4)]).toEqual([...untouched.slice(at, at + 4)]);
  }
});

test('a brush covers all along its path, and a tap leaves a dot', () => {
  const path: BrushStroke = {
    width: 20,
    points: [
      [100, 100],
      [160, 100],
      [160, 180],
    ],
  };
  const picture = draw(300, 300, () => [255, 255, 255, 255]);
  const red: MaskParams = { ...solid, color: '#ff0000' };
  applyMaskMark(editPixels(picture), maskMarkOf(path, red, picture)!);
  applyMaskMark(editPixels(picture), maskMarkOf({ width: 10, points: [[250, 50]] }, red, picture)!);
  const green = (x: number, y: number) => picture.bytes[(y * 300 + x) * 4 + 1];
  // Green is 0 under the red and 255 on bare white. The stroke reaches 10 pixels from its path:
  // (95, 93) is 8.6 from the start and covered, (90, 90) is 14.1 away and stays white, so the ends
  // are round.
  const covered = [green(95, 93), green(130, 108), green(168, 150), green(160, 188), green(250, 46)];
  expect(covered).toEqual([0, 0, 0, 0, 0]);
  expect([green(130, 113), green(145, 150), green(250, 58), green(90, 90)]).toEqual([255, 255, 255, 255]);
});

test('blocks keep their size in relation to the picture, in a long one to its breadth', () => {
  for (const [width, height, cell] of [
    [1080, 540, 24],
    [2160, 1080, 48],
    [4000, 540, 24],
  ] as const) {
    const picture = draw(width, height, (x) => [x % 256, 0, 0, 255]);
    const region: Edges = [cell + 1, 1, cell * 4 - 1, 99];
    applyMaskMark(editPixels(picture), maskMarkOf(region, mosaic, picture)!);
    // The region starts one pixel further in, at row 1 and column cell + 1, so the mark must also
    // reach outward. With a cell of 24 this reads columns 24 to 95 of row 0, where the level
    // changes at offsets 24 and 48.
    const row = [...picture.bytes.filter((_, at) => at % 4 === 0)].slice(cell, cell * 4);
    const changes = row.flatMap((level, x) => (x > 0 && level !== row[x - 1] ? [x] : []));
    expect(changes).toEqual([cell, cell * 2]);
  }
});

test('what is too thin or beside the picture is no mark', () => {
  const picture = { width: 100, height: 100 };
  for (const edges of [
    [10, 10, 11, 50],
    [120, 10, 150, 50],
    [-30, 10, -5, 50],
  ] as const) {
    expect(maskMarkOf(edges, solid, picture)).toBeUndefined();
  }
  // Three box blurs in a row come close to a Gaussian one, as their variances add up: (1520 + 1520
  // + 1680) / 12 is 393, near 20² = 400.
  expect(gaussBoxSizes(20)).toEqual([39, 39, 41]);
});
