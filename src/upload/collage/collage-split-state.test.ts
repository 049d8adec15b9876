/*
 * Drives CollageSplitState without a worker or a screen. openSplit builds a cutter whose files
 * contain the region they were cut from, so reading a result as text shows exactly what was cut.
 * The notice dialog and the crop page are mocked: notices are collected in `said`, and the crop
 * page answers with `crop.result`. Tests then call the state's methods in the order a user would
 * and compare pieces, notices and delivered files.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import type { IncomingImage } from '../queue/upload-item.ts';
import { UploadConfig } from '../upload-config.ts';
import { type CollageLayout, evenBounds } from './collage-layout.ts';
import { CollageSplitState } from './collage-split-state.ts';

/**
 * Vitest moves vi.mock above the imports, so what its factories use has to be hoisted too; a plain
 * constant wouldn't be initialised yet.
 */
const said = vi.hoisted((): string[] => []);
/**
 * Wrapped in an object so that a test can change the answer later. `undefined` stands for a crop
 * page that was left without a result.
 */
const crop = vi.hoisted(() => ({ result: undefined as object | undefined }));
vi.mock('../../ui/layers/dialogs.tsx', () => ({
  showNoticeDialog: async (text: string) => void said.push(text),
}));
vi.mock('../crop/crop-page.tsx', () => ({ showCropPage: async () => crop.result }));
// Emptied in place, because the mock keeps adding to this same array.
beforeEach(() => void said.splice(0));

const row = (top: number, bottom: number, count: number) => ({
  top,
  bottom,
  columnBounds: evenBounds(600, count),
});
/**
 * Cells of 300 by 200 above and 200 by 200 below.
 */
const twoOverThree = { width: 600, height: 400, rows: [row(0, 200, 2), row(200, 400, 3)], cells: [] };

interface Run {
  readonly layout?: CollageLayout;
  readonly config?: object;
  readonly refusal?: string;
  readonly cut?: (part: PixelRect, type: string) => Promise<Blob>;
}

/** Each cell has a frame of 4 px. A cut picture's file contains the part's position and size. */
async function openSplit({ layout = twoOverThree, config = {}, refusal = '', cut }: Run = {}) {
  const done: (readonly IncomingImage[])[] = [];
  const cutter = {
    open: async () => ({ layout, preview: new Blob() }),
    // Trimmed rectangles count from the corner of their cell, hence 4 and 4 for all of them.
    trim: async (parts: readonly PixelRect[]) =>
      parts.map(({ w, h }) => ({ x: 4, y: 4, w: w - 8, h: h - 8 })),
    show: async () => new Blob(),
    cut: cut ?? (async ({ x, y, w, h }: PixelRect) => new Blob([`${x},${y},${w},${h}`])),
    close: () => {},
  };
  const limits = new UploadConfig(config as Record<string, unknown>);
  const split = { name: 'trip.jpg', limits, cutter, refusalOf: () => refusal };
  const state = new CollageSplitState(split, (pictures) => void done.push(pictures));
  await state.load();
  // Looks the piece up anew on each call, since every change of role or crop puts new objects into
  // the list.
  const piece = (index: number) => state.pieces.value[index]!;
  return { state, done, piece };
}

/**
 * Maps each name to the text of its file, so that one comparison covers both the names and the
 * regions.
 */
const filesOf = async (pictures: readonly IncomingImage[] | undefined) =>
  Object.fromEntries(
    await Promise.all((pictures ?? []).map(async ({ name, picture }) => [name, await picture.text()])),
  );

test('an example goes with its diagram, and what was cut by hand is what comes out', async () => {
  const { state, done, piece } = await openSplit();
  await state.preview();
  expect(state.statusText.value).toBe('已自动去除 5 张分割图边缘的纯色分隔边框。');
  state.toggleRole(piece(3), 'lighting');
  // The piece gives up its first role for this one, which leaves the diagram's role free for piece
  // 1.
  state.toggleRole(piece(3), 'example');
  state.toggleRole(piece(1), 'lighting');
  state.restorePiece(piece(0));
  // Counted from the corner of the cell. Piece 4 starts at 400, 200, so the file below says 410,
  // 220.
  crop.result = { x: 10, y: 20, w: 30, h: 40 };
  await state.cropPiece(piece(4));
  // Pieces 0 and 4 no longer count as trimmed: one has its frame back, the other was cropped by
  // hand.
  expect(state.statusText.value).toBe('已自动去除 3 张分割图边缘的纯色分隔边框。');
  await state.confirm();
  // There is no 02: that piece is the diagram and travels inside the example's entry. The other
  // numbers don't close up.
  expect(await filesOf(done[0])).toEqual({
    'trip_01.png': '0,0,300,200',
    'trip_03.png': '4,204,192,192',
    'trip_04.png': '204,204,192,192',
    'trip_05.png': '410,220,30,40',
  });
  const diagrams = done[0]!.map(({ lighting }) => lighting?.fileName);
  expect(diagrams).toEqual([undefined, undefined, 'trip_lighting.png', undefined]);
  expect(await done[0]![2]!.lighting!.picture.text()).toBe('304,4,292,192');
});

test('other counts leave a role with its picture, or nowhere, and nothing unseen is cut', async () => {
  const { state, done, piece } = await openSplit();
  await state.preview();
  state.toggleRole(piece(0), 'example');
  state.toggleRole(piece(4), 'lighting');
  // The upper two cells stay as they are, and the first keeps its role. The lower row now has four
  // cells of 150 px, so the cell that had the diagram's role is gone, and the role with it.
  state.typeCounts('２，4');
  // Only shows the six new pieces, because the preview on screen was of other cells. The next call
  // gets as far as checking the roles.
  await state.confirm();
  expect([done.length, state.pieces.value.length]).toEqual([0, 6]);
  expect(said.pop()).toContain('已经改变');
  expect(state.pieces.value.map(({ role }) => role)).toEqual(['example', ...Array(5).fill(undefined)]);
  await state.confirm();
  expect(said.pop()).toContain('必须同时指定');
  state.toggleRole(piece(0), 'example');
  await state.confirm();
  expect(done[0]).toHaveLength(6);
  await state.restoreDetected();
  expect([state.countsText.value, state.pieces.value.length]).toEqual(['2,3', 5]);
});

test('counts that nobody can read, a full batch and pictures that are too large change nothing', async () => {
  const { state, done } = await openSplit({ refusal: '一次最多上传 20 张' });
  state.typeCounts(' 1 ');
  await state.preview();
  state.typeCounts('');
  await state.confirm();
  // These counts can be read, and no preview was opened before. Confirming therefore goes straight
  // on to the refusal without asking for a look first.
  state.typeCounts('2,2');
  await state.confirm();
  expect(said.map((text) => text.slice(0, 12))).toEqual([
    '每行张数无法解析：1。可',
    '每行张数无法解析：—。可',
    '一次最多上传 20 张',
  ]);
  const types: string[] = [];
  // Too large in either format. The two types listed below also show that work stops at the first
  // piece, after PNG and then JPEG were tried.
  const cut = async (_: PixelRect, type: string) => {
    types.push(type);
    return new Blob(['x'.repeat(3_000_000)]);
  };
  const large = await openSplit({ config: { files: { max_bytes: 2_097_152 } }, cut });
  await large.state.confirm();
  expect([said.at(-1), types]).toEqual(['图片太大，单张不能超过 2 MB。', ['image/png', 'image/jpeg']]);
  expect([done.length, large.done.length, large.state.isCutting.value]).toEqual([0, 0, false]);
});

test('pictures that span others are shown at once; typed counts go before them', async () => {
  const cells = [
    { x: 0, y: 0, w: 300, h: 400 },
    { x: 300, y: 0, w: 300, h: 200 },
    { x: 300, y: 200, w: 300, h: 200 },
  ];
  const { state } = await openSplit({ layout: { ...twoOverThree, cells } });
  // Each cell forms a row of its own, so three pictures make three rows, and the whole picture is
  // skipped at the start.
  expect([state.showsWhole.value, state.rows.value.length]).toEqual([false, 3]);
  state.typeCounts('2,3');
  await state.preview();
  expect(state.rows.value.map((one) => one.length)).toEqual([2, 3]);
  // Typing had switched to rows of equal parts; only restoring brings the cells back.
  await state.restoreDetected();
  expect(state.pieces.value.map(({ cell }) => cell)).toEqual(cells);
});
