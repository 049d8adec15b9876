/*
 * Runs the picture functions in a real browser with their real worker, from opening a photo to the
 * encoded file. Results are compared in two ways: by the colour codes of the four corners, which
 * tell orientation and marks, and by a hash of the file, where two ways to the same picture must
 * agree exactly. The tests share one worker, so each opens its own file first, and those that call
 * `mark` first choose the copy to draw on with `openCopy`.
 */
import { expect, test } from 'vitest';
import { cornersOf, uprightPhoto } from '../../images/pixels/test-photo.ts';
import { readEditorConfig } from '../session/editor-config.ts';
import { type MaskMark, maskMarkOf } from './mask-mark.ts';
import { startPictureWork, UnreadablePicture } from './picture-work.ts';
import type { ScreenPicture } from './screen-picture.ts';

const work = startPictureWork();
/**
 * In the corner codes a white mark shows as 3. The codes run top left, top right, bottom left,
 * bottom right, and the bottom left of the test photo is 3 already, so a mark there would prove
 * nothing.
 */
const white = { effect: 'solid', block: 24, blur: 20, color: '#ffffff' } as const;
/** A white mark on a picture of 300 × 400 pixels. */
const markAt = (left: number, top: number, right: number, bottom: number) =>
  maskMarkOf([left, top, right, bottom], white, { width: 300, height: 400 }) as MaskMark;

const hashOf = async (file: Blob) =>
  new Uint8Array(await crypto.subtle.digest('SHA-256', await file.arrayBuffer())).join();

/**
 * Reads the picture back through its URL, so it has to be called before the picture is closed.
 */
const cornersOn = async ({ url }: ScreenPicture) =>
  (await cornersOf(await (await fetch(url)).blob())).corners;

test('a photo that was held upright is opened, marked and saved that way', async () => {
  const photo = await uprightPhoto(4800, 3600);
  const { file, preview } = await work.open(photo, 4096, 300);
  // The photo is stored lying down, 4800 × 3600, and stands upright once opened. The limit of 4096
  // for the long side then makes the width 3600 × 4096 / 4800 = 3072.
  expect([file.width, file.height, file.isReduced]).toEqual([3072, 4096, true]);
  expect([preview.width, preview.height]).toEqual([225, 300]);
  expect(await cornersOn(preview)).toEqual([2, 0, 3, 1]);
  // The mark is made for 300 × 400 pixels but drawn at 3072 × 4096, where it must still cover the
  // top right corner.
  const marks = [markAt(200, 0, 300, 100)];
  const saved = await work.encode({ kind: 'mask', base: file, marks }, 'image/jpeg', 0.9);
  expect(saved.type).toBe('image/jpeg');
  expect(await cornersOf(saved)).toEqual({ width: 3072, height: 4096, corners: [2, 3, 3, 1] });
});

test('pieces are as sharp as a whole picture, and bear its marks', async () => {
  const { file } = await work.open(await uprightPhoto(4800, 3600), 4096, 300);
  const parent = { kind: 'mask', base: file, marks: [markAt(200, 0, 300, 100)] } as const;
  const [wide, small] = await work.cut(
    parent,
    [
      [0, 0, 1, 0.5],
      [2 / 3, 0, 1, 1 / 3],
    ],
    900,
  );
  // The second piece is 1024 × 1365 pixels of the full picture. Its long side is brought to 900,
  // which makes it 675 wide, so a small piece gets as many pixels as a large one.
  expect([wide!.width, wide!.height, small!.width, small!.height]).toEqual([900, 600, 675, 900]);
  // The mark covers the top quarter of the height and the small piece the top third, so the piece
  // is white above and shows the photo at its lower corners.
  expect([await cornersOn(wide!), await cornersOn(small!)]).toEqual([
    [2, 3, 2, 0],
    [3, 3, 0, 0],
  ]);
  const saved = [];
  // The worker knows the picture that slices are cut from by a number, which rises when the parent
  // plan changes. An equal plan in new objects must give the same piece, while a parent kept too
  // long would show the mark in the third result or miss it in the fourth.
  for (const whole of [parent, { ...parent, marks: [...parent.marks] }, file, parent]) {
    const piece = { kind: 'slice', parent: whole, rect: [2 / 3, 0, 1, 1 / 3] } as const;
    saved.push((await cornersOf(await work.encode(piece, 'image/png', 1))).corners.join(''));
  }
  expect(saved).toEqual(['3300', '3300', '0000', '3300']);
});

test('a long screenshot keeps its pixels, and so do the pieces of it', async () => {
  const { file, preview } = await work.open(await uprightPhoto(12_000, 1080), 4096, 600);
  // Held to 4096 and 600 on the long side, so narrow a picture would be only 369 and 54 pixels
  // wide. Both sizes therefore exceed the limits passed in.
  expect([file.width, file.height, file.isReduced]).toEqual([1080, 12_000, false]);
  expect([preview.width, preview.height]).toEqual([180, 2000]);
  const rect = [0, 0.1, 1, 0.2] as const;
  const saved = await work.encode({ kind: 'slice', parent: file, rect }, 'image/png', 1);
  expect(await cornersOf(saved)).toMatchObject({ width: 1080, height: 1200 });
});

test('a photo that comes slowly from the disk is saved with the same pixels', async () => {
  const photo = await uprightPhoto(1601, 451);
  // PNG keeps pixels exactly, so a single hash at the end means that the slow reads changed
  // nothing. The slow case is repeated because a difference in timing need not show the first
  // time.
  const saved = new Set<string>();
  // Bytes after the picture make the file slow to read.
  for (const rest of [0, 1e7, 1e7, 1e7]) {
    const { file } = await work.open(new Blob([photo, new Uint8Array(rest)]), 4096, 300);
    saved.add(await hashOf(await work.encode(file, 'image/png', 1)));
  }
  expect(saved.size).toBe(1);
});

test('marks go and come back in any order', async () => {
  const { file } = await work.open(await uprightPhoto(400, 300), 4096, 300);
  const [first, second, third] = [markAt(0, 0, 90, 90), markAt(200, 0, 300, 90), markAt(200, 300, 300, 400)];
  await work.openCopy(file, 400);
  const shown = async (keep: number, ...added: MaskMark[]) => cornersOn(await work.mark(keep, added));
  expect(await shown(0)).toEqual([2, 0, 3, 1]);
  expect(await shown(0, first, second)).toEqual([3, 3, 3, 1]);
  // Keeps `first`, takes back `second` and adds `third`: the top right corner shows the photo
  // again, and the bottom right turns white.
  expect(await shown(1, third)).toEqual([3, 0, 3, 3]);
  expect(await shown(0)).toEqual([2, 0, 3, 1]);
  expect(await shown(0, third)).toEqual([2, 0, 3, 3]);
});

test('a colour beside a blur looks the same whether it came later, with it, or again', async () => {
  const { file } = await work.open(await uprightPhoto(400, 300), 4096, 300);
  const blur = maskMarkOf([100, 150, 200, 250], { ...white, effect: 'blur' }, { width: 300, height: 400 })!;
  // The colour starts two pixels right of the blur, close enough for the blur to mix in what lies
  // there. Adding or removing the colour can therefore change the look of the blur, too.
  const colour = markAt(202, 100, 300, 300);
  await work.openCopy(file, 400);
  const shown = async (keep: number, ...added: MaskMark[]) =>
    hashOf((await work.mark(keep, added)).drawn.blob);
  const alone = await shown(0, blur);
  const both = await shown(1, colour);
  // Taking the colour back must also restore the blur as it was without its neighbour.
  expect(await shown(1)).toBe(alone);
  expect(await shown(1, colour)).toBe(both);
  expect(await shown(0, blur, colour)).toBe(both);
});

test('the screen shows a blur that was there before as the file will have it beside a new colour', async () => {
  const { file } = await work.open(await uprightPhoto(400, 300), 4096, 300);
  const blur = maskMarkOf([100, 0, 300, 250], { ...white, effect: 'blur' }, { width: 300, height: 400 })!;
  const parent = { kind: 'mask', base: file, marks: [blur] } as const;
  // Here the blur belongs to the picture below the copy and is not among the marks passed to
  // `mark`. The new colour must affect it all the same.
  const base = { kind: 'slice', parent, rect: [0, 0, 1, 0.5] } as const;
  const colour = markAt(202, 0, 300, 400);
  await work.openCopy(base, 300);
  const shown = async (...marks: MaskMark[]) => hashOf((await work.mark(0, marks)).drawn.blob);
  const alone = await shown();
  // The preview draws the whole plan from the file, and serves as the measure for the copy that is
  // changed step by step.
  const { drawn } = await work.preview({ kind: 'mask', base, marks: [colour] }, 300);
  expect(await shown(colour)).toBe(await hashOf(drawn.blob));
  expect(await shown()).toBe(alone);
});

test('so many large marks that not all of them can be kept in memory are taken back too', async () => {
  const { file } = await work.open(await uprightPhoto(2800, 2100), 4096, 300);
  await work.openCopy(file, 2800);
  // Each of the four last marks covers all 2100 × 2800 pixels, about 23.5 MB as RGBA. Going back
  // to the first mark must bring back the photo under them.
  (await work.mark(0, [markAt(0, 0, 90, 90), ...Array(4).fill(markAt(0, 0, 300, 400))])).close();
  expect(await cornersOn(await work.mark(1, []))).toEqual([3, 0, 3, 1]);
});

/** A picked file that was changed since: phones then refuse to read it. */
async function changedSincePicked(photo: Blob): Promise<File> {
  const folder = await navigator.storage.getDirectory();
  const place = await folder.getFileHandle('changed.jpg', { create: true });
  const write = async (content: Blob | string) => {
    // What is written reaches the file only when the stream is closed, so each write has to be
    // finished before the next step.
    const stream = await place.createWritable();
    await stream.write(content);
    await stream.close();
  };
  await write(photo);
  // This `File` stands for the content at this moment. Once the second write has changed the file
  // on disk, reading it fails.
  const picked = await place.getFile();
  await write('other');
  return picked;
}

test('a photo without its end is read all the same; what is no picture is refused', async () => {
  const photo = await uprightPhoto(400, 300);
  const { file } = await work.open(photo.slice(0, photo.size - 2), 4096, 300);
  expect((await cornersOf(await work.encode(file, 'image/png', 1))).corners).toEqual([2, 0, 3, 1]);
  const text = new File(['no picture'], 'photo.jpg', { type: 'image/jpeg' });
  // The name and type of the text claim a JPEG, so only the content can give it away. The empty
  // and the changed file must end in the same error as well.
  for (const file of [text, new Blob(), await changedSincePicked(photo)]) {
    await expect(work.open(file, 4096, 300)).rejects.toThrow(UnreadablePicture);
  }
  // Other pictures can still be opened afterwards.
  await expect(work.open(photo, 4096, 300)).resolves.toBeDefined();
});

test('a collage is opaque up to its last row', async () => {
  // Upright, the photo is 700 × 438. Between margins of 20 it becomes 1040 wide and 650.7 high,
  // 690.7 with the margins. The canvas rounds up to 691 rows, and the layout fills only part of
  // the last one, row 690, which must be opaque nevertheless.
  const { file } = await work.open(await uprightPhoto(438, 700), 4096, 300);
  const template = readEditorConfig({}).templates.find(({ layout }) => layout === 'stack_v')!;
  const look = { margin: 20, gap: 0, radius: 0, background: '#FFFFFF', size: 1080 };
  const settings = { ...look, template: template.code, cells: [0], transforms: [] };
  const plan = { kind: 'collage', inputs: [file], template, settings, maxSide: 4096 } as const;
  const picture = await createImageBitmap(await work.encode(plan, 'image/png', 1));
  const pen = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
  pen.drawImage(picture, 0, 0);
  // The layout is 1080 × 690.7 pixels.
  expect([picture.height, pen.getImageData(500, 690, 1, 1).data[3]]).toEqual([691, 255]);
});

async function middleOf(file: Blob) {
  const picture = await createImageBitmap(file);
  const pen = new OffscreenCanvas(picture.width, picture.height).getContext('2d')!;
  pen.drawImage(picture, 0, 0);
  return [...pen.getImageData(picture.width / 2, picture.height / 2, 1, 1).data];
}

test('what is transparent is white in a JPEG and stays transparent in a PNG', async () => {
  const canvas = new OffscreenCanvas(40, 40);
  // A new canvas is fully transparent. Some browsers encode it only once it has a context, so one
  // is requested though nothing is drawn.
  canvas.getContext('2d');
  const { file } = await work.open(await canvas.convertToBlob(), 4096, 300);
  const saved = async (type: string) => middleOf(await work.encode(file, type, 1));
  // JPEG has no alpha, so the clear pixels must get a colour before encoding; without a white
  // ground they would usually turn black.
  expect(await saved('image/jpeg')).toEqual([255, 255, 255, 255]);
  expect(await saved('image/png')).toEqual([0, 0, 0, 0]);
});

/** A JPEG in the colour 200, 80, 60, stored in a wide colour space. */
const wideColours =
  '/9j/4gHwSUNDX1BST0ZJTEUAAQEAAAHgbGNtcwQgAABtbnRyUkdCIFhZWiAH4gADABQACQAOAB1hY3NwTVNGVAAAAABzYXdzY3' +
  'RybAAAAAAAAAAAAAAAAAAA9tYAAQAAAADTLWhhbmSC4qhyi4o/9yU+uZLuJNauAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA' +
  'AAAAAApkZXNjAAAA/AAAACRjcHJ0AAABIAAAACJ3dHB0AAABRAAAABRjaGFkAAABWAAAACxyWFlaAAABhAAAABRnWFlaAAABmA' +
  'AAABRiWFlaAAABrAAAABRyVFJDAAABwAAAACBnVFJDAAABwAAAACBiVFJDAAABwAAAACBtbHVjAAAAAAAAAAEAAAAMZW5VUwAA' +
  'AAgAAAAcAHMAUAAzAENtbHVjAAAAAAAAAAEAAAAMZW5VUwAAAAYAAAAcAEMAQwAwAABYWVogAAAAAAAA9tYAAQAAAADTLXNmMz' +
  'IAAAAAAAEMQgAABd7///MlAAAHkwAA/ZD///uh///+TgAAA5oAAMAUWFlaIAAAAAAAAIPfAAA9vwAAAABYWVogAAAAAAAASr8A' +
  'ALE3AAAKtVhZWiAAAAAAAAAoOAAAEQoAAMh4cGFyYQAAAAAAAwAAAAJmaQAA8qcAAA1ZAAAT0AAAClv/2wBDAAIBAQEBAQIBAQ' +
  'ECAgICAgQDAgICAgUEBAMEBgUGBgYFBgYGBwkIBgcJBwYGCAsICQoKCgoKBggLDAsKDAkKCgr/2wBDAQICAgICAgUDAwUKBwYH' +
  'CgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgoKCgr/wAARCAAQABADASIAAhEBAxEB/8QAFQ' +
  'ABAQAAAAAAAAAAAAAAAAAAAAb/xAAUEAEAAAAAAAAAAAAAAAAAAAAA/8QAFQEBAQAAAAAAAAAAAAAAAAAABwj/xAAUEQEAAAAA' +
  'AAAAAAAAAAAAAAAA/9oADAMBAAIRAxEAPwCLACazH//Z';

test('colours of a phone with a wide colour space come out as they were seen', async () => {
  // `atob` gives one character per byte, and its char code is the value of that byte.
  const photo = new Blob([Uint8Array.from(atob(wideColours), (letter) => letter.charCodeAt(0))]);
  const { file } = await work.open(photo, 4096, 300);
  const [red, green, blue] = await middleOf(await work.encode(file, 'image/png', 1));
  for (const [seen, meant] of [
    [red, 200],
    [green, 80],
    [blue, 60],
  ] as const) {
    // The margin of 3 levels allows for rounding in the JPEG and in the conversion between colour
    // spaces.
    expect(Math.abs(seen! - meant)).toBeLessThanOrEqual(3);
  }
});
