/*
 * Checks that saved pictures keep no trace of what a mark hides. Each case makes two pictures that
 * differ only in the hidden place, sends both through the same plan of marks, slices and collages,
 * and compares the saved pixels. Any difference that remains must come from the hidden content.
 * All tests share one picture worker, and the two pictures go through it one after the other.
 */
import { expect, test } from 'vitest';
import { readEditorConfig } from '../session/editor-config.ts';
import type { Edges } from './editable-pixels.ts';
import { type MaskEffect, type MaskMark, maskMarkOf } from './mask-mark.ts';
import type { CollagePlan, PicturePlan } from './picture-plan.ts';
import { startPictureWork } from './picture-work.ts';

/**
 * `mark` names no plan and relies on the copy opened before it, so calls of `markOn` must not
 * overlap.
 */
const work = startPictureWork();
/** The size of the copy on a small screen. */
const copySide = 760;

interface Secret {
  readonly size: readonly [width: number, height: number];
  /** The hidden place, in the picture's own pixels. */
  readonly place: Edges;
  /**
   * The opacity of the whole picture, 1 by default.
   */
  readonly alpha?: number;
  /** The size limit for saved files. */
  readonly maxSide?: number;
  /** The side of the squares in the hidden place. */
  readonly square?: number;
}

/** Two PNGs that differ only in one place, where each is the other's negative. */
function twins({ size: [width, height], place: [left, top, right, bottom], alpha = 1, square = 8 }: Secret) {
  return Promise.all(
    [0, 1].map(async (side) => {
      const canvas = new OffscreenCanvas(width, height);
      const pen = canvas.getContext('2d')!;
      pen.globalAlpha = alpha;
      const ground = pen.createLinearGradient(0, 0, width, height);
      ground.addColorStop(0, '#d04020');
      ground.addColorStop(1, '#2060d0');
      pen.fillStyle = ground;
      pen.fillRect(0, 0, width, height);
      // Without this, a half transparent pattern would lie on top of the gradient and the place
      // would be less transparent than the rest.
      pen.clearRect(left, top, right - left, bottom - top);
      const tile = new OffscreenCanvas(2 * square, 2 * square);
      const tilePen = tile.getContext('2d')!;
      for (const at of [0, 1, 2, 3]) {
        const [column, row] = [at % 2, at >> 1];
        // `side` swaps black and white between the two pictures. The pattern starts at the
        // canvas's corner and not at the place's, so the place's edges may cut through squares.
        tilePen.fillStyle = (column + row + side) % 2 ? 'black' : 'white';
        tilePen.fillRect(column * square, row * square, square, square);
      }
      pen.fillStyle = pen.createPattern(tile, 'repeat')!;
      pen.fillRect(left, top, right - left, bottom - top);
      return canvas.convertToBlob();
    }),
  );
}

/** Draws a mark as a finger would, on the screen's smaller copy, whose pixels don't match the file's. */
async function markOn(plan: PicturePlan, [left, top, right, bottom]: Edges, effect: MaskEffect) {
  await work.openCopy(plan, copySide);
  // Keeps no marks and adds none: only the size of the copy is needed here, to turn shares into
  // its pixels.
  const shown = await work.mark(0, []);
  const [x, y] = [shown.width, shown.height];
  const params = { effect, block: 24, blur: 20, color: '#000000' };
  // The mark holds shares again, widened by one pixel of the small copy on each side, and so fits
  // the full picture too. It would be `undefined` for a shape that is too thin, which none of the
  // places here is.
  const mark = maskMarkOf([left * x, top * y, right * x, bottom * y], params, shown);
  shown.close();
  return { kind: 'mask', base: plan, marks: [mark as MaskMark] } as const;
}

async function pixelsOf(file: Blob) {
  const picture = await createImageBitmap(file);
  const { width, height } = picture;
  const pen = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true })!;
  pen.drawImage(picture, 0, 0);
  picture.close();
  return pen.getImageData(0, 0, width, height).data;
}

/** The largest difference between the two pictures after saving. Above 0, something hidden has leaked. */
async function differenceOf(files: readonly Blob[], planOf: (file: Blob) => Promise<PicturePlan>) {
  const saved = [];
  for (const file of files) {
    // PNG loses nothing, so a difference can't come from compressing the result.
    const png = await work.encode(await planOf(file), 'image/png', 1);
    saved.push(await pixelsOf(png));
  }
  const [one, other] = saved as [Uint8ClampedArray, Uint8ClampedArray];
  let most = 0;
  // Alpha is compared like the colours, so a trace in the transparency counts too.
  for (let at = 0; at < one.length; at++) most = Math.max(most, Math.abs(one[at]! - other[at]!));
  return most;
}

const open = async (file: Blob, maxSide = 4096) => {
  const { file: opened, preview } = await work.open(file, maxSide, 400);
  preview.close();
  return opened;
};

/** The hidden place in shares of the picture. */
const share = ({ size: [width, height], place: [left, top, right, bottom] }: Secret): Edges => [
  left / width,
  top / height,
  right / width,
  bottom / height,
];

const inMiddle: Secret = { size: [900, 600], place: [301, 203, 602, 404] };
/**
 * Touches the right and bottom borders, where a blur finds no pixels further out.
 */
const inCorner: Secret = { size: [900, 600], place: [690, 400, 900, 600] };
/**
 * At a longer side of 1024 the left edge falls at about 341.8, within a pixel that mixes hidden
 * and visible content.
 */
const large: Secret = { size: [6000, 400], place: [2003, 101, 3210, 303], maxSide: 1024 };
const glassy: Secret = { ...inCorner, alpha: 0.4 };

test.each([
  ['in the middle', inMiddle],
  ['in a corner', inCorner],
  ['of a half transparent picture', glassy],
  ['of one that is larger than any file', large],
])('saved files hold nothing of what was hidden %s', async (_, secret) => {
  const files = await twins(secret);
  const masked = (effect: MaskEffect) => async (file: Blob) =>
    markOn(await open(file, secret.maxSide), share(secret), effect);
  // A solid mark has to remove everything. A blur is made from the hidden pixels themselves, and
  // only their fine squares average to nearly the same grey in both pictures, so differences up to
  // 7 of 255 are allowed.
  expect(await differenceOf(files, masked('solid'))).toBe(0);
  expect(await differenceOf(files, masked('blur'))).toBeLessThanOrEqual(255 * 0.03);
});

const collageOf = (...inputs: readonly PicturePlan[]): CollagePlan => ({
  kind: 'collage',
  inputs,
  template: readEditorConfig({}).templates[0]!,
  settings: {
    template: 'r34_2v',
    margin: 0,
    gap: 8,
    radius: 12,
    background: '#FFFFFF',
    size: 2160,
    cells: inputs.map((_, index) => index),
    transforms: [],
  },
  maxSide: 4096,
});

test('nor do slices and collages, marked before or after', async () => {
  const [strips, photos] = [await twins(large), await twins(inMiddle)];
  const [place, face] = [share(large), share(inMiddle)];
  // The slice begins in the middle of the hidden place.
  const sliceOf = (parent: PicturePlan) => ({ kind: 'slice', parent, rect: [0.4, 0, 1, 1] }) as const;
  // The slice shows the shares from 0.4 to 1. The place begins left of that, hence 0, and its
  // right edge at 0.535 becomes 0.135 / 0.6 = 0.225.
  const inSlice: Edges = [0, place[1], (place[2] - 0.4) / 0.6, place[3]];
  // The upper cell shows the photo without its first and last two rows.
  const onCanvas = (y: number) => (y * 540 - 2) / 1080;
  // The photo fills the width of the cell, so only the vertical shares change: 203 / 600 becomes
  // (182.7 - 2) / 1080, about 0.167.
  const inCollage: Edges = [face[0], onCanvas(face[1]), face[2], onCanvas(face[3])];
  // Marking first and marking last take different paths: the mark is either drawn before the
  // picture is cut or placed, or on the result.
  const ways = [
    [strips, async (file: Blob) => sliceOf(await markOn(await open(file), place, 'solid'))],
    [strips, async (file: Blob) => markOn(sliceOf(await open(file)), inSlice, 'solid')],
    [photos, async (file: Blob) => collageOf(await markOn(await open(file), face, 'solid'))],
    [photos, async (file: Blob) => markOn(collageOf(await open(file)), inCollage, 'solid')],
  ] as const;
  const left = [];
  for (const [files, planOf] of ways) left.push(await differenceOf(files, planOf));
  // One number for each way, so that a failure shows which of them leaks.
  expect(left).toEqual([0, 0, 0, 0]);
});

test('a blur has nothing of what a colour hides later on a piece or in a collage', async () => {
  // Fine squares would blur to the same grey in both pictures and hide a leak. Squares of 400
  // leave large areas of black in one and white in the other.
  const [strips, photos] = [
    await twins({ ...large, square: 400 }),
    await twins({ ...inMiddle, square: 400 }),
  ];
  /** A blur over half of the place that is hidden later, and beyond it. */
  const blurred = async (file: Blob, [left, top, right, bottom]: Edges) =>
    markOn(await open(file), [(left + right) / 2, top, right + 0.1, bottom], 'blur');
  const [place, face] = [share(large), share(inMiddle)];
  const piece = (parent: PicturePlan) => ({ kind: 'slice', parent, rect: [0.2, 0, 1, 1] }) as const;
  const onPiece = ([left, top, right, bottom]: Edges): Edges => [
    (left - 0.2) / 0.8,
    top,
    (right - 0.2) / 0.8,
    bottom,
  ];
  // Each cell is 536 of 1080 units high and the gap is 8, so the second cell begins 544 lower.
  const onCanvas = (y: number, cell: number) => (y * 540 - 2 + cell * 544) / 1080;
  const inCollage: Edges = [face[0], onCanvas(face[1], 1), face[2], onCanvas(face[3], 1)];
  const ways = [
    [strips, async (file: Blob) => markOn(piece(await blurred(file, place)), onPiece(place), 'solid')],
    [photos, async (file: Blob) => markOn(piece(await blurred(file, face)), onPiece(face), 'solid')],
    [
      photos,
      async (file: Blob) => {
        const masked = await blurred(file, face);
        // The upper cell holds the same photo both times; only the blurred one below it differs.
        return markOn(collageOf(await open(photos[0]!), masked), inCollage, 'solid');
      },
    ],
  ] as const;
  const left = [];
  for (const [files, planOf] of ways) left.push(await differenceOf(files, planOf));
  // Exactly 0, although a blur is involved: it reaches beyond the solid mark and stays visible
  // there, so the later colour must already lie under it when it is drawn.
  expect(left).toEqual([0, 0, 0]);
});

test('no trace of a colour is left beside a mark on a JPEG that has to be made a little smaller', async () => {
  // The last column and row begin a new JPEG block of 16 pixels.
  const place: Edges = [1600, 16, 1921, 49];
  // Red and cyan are each other's negatives, so colour that spreads out of the place differs
  // between the files.
  const files = ['#ff0000', '#00ffff'].map((colour) => {
    const canvas = new OffscreenCanvas(4688, 96);
    const pen = canvas.getContext('2d')!;
    pen.fillStyle = '#808080';
    pen.fillRect(0, 0, 4688, 96);
    pen.fillStyle = colour;
    pen.fillRect(place[0], place[1], place[2] - place[0], place[3] - place[1]);
    return canvas.convertToBlob({ type: 'image/jpeg', quality: 0.95 });
  });
  const masked = async (file: Blob) => {
    // The browser decodes it at seven eighths of its size.
    const base = await open(file, 586);
    // One factor serves both directions, as the picture keeps its proportions.
    const edges = place.map((edge) => (edge * base.width) / 4688) as unknown as Edges;
    const params = { effect: 'solid', block: 24, blur: 20, color: '#000000' } as const;
    // Made at the size of the opened file and not on the small copy, whose coarser pixels would
    // widen the mark and could cover the trace.
    return { kind: 'mask', base, marks: [maskMarkOf(edges, params, base)!] } as const;
  };
  // Column 1920 can tint its whole block, up to column 1935, while the place ends at 1921. That
  // tint has to be gone as well.
  expect(await differenceOf(await Promise.all(files), masked)).toBe(0);
});
