import { open, readFile } from 'node:fs/promises';
import sharp, { type Metadata, type Sharp, type SharpOptions } from 'sharp';
import { pictureSuffix } from '../../src/images/picture-kind.ts';
import { badRequest, Refusal, type StoredFile, type UploadedFile } from './area.ts';
import { cutGifTraces } from './gif-traces.ts';
import type { Store } from './store.ts';
import { takeTurns } from './turns.ts';

// Otherwise the library keeps its last operations open, each with the whole picture if that is a progressive one.
sharp.cache(false);

const mostMegabytes = 30;
export const mostPictureBytes = mostMegabytes * 1024 * 1024;
export const tooLarge = `图片太大，单张不能超过 ${mostMegabytes} MB。`;
const endings: Readonly<Record<string, string>> = { jpeg: 'jpg', png: 'png', webp: 'webp', gif: 'gif' };

const shownTypes: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
};

/** The content type of a stored picture; `undefined` for types that not every browser shows. */
export const shownTypeOf = (name: string): string | undefined => shownTypes[name.split('.').pop() ?? ''];

/** Processing a larger picture could use up all memory. */
const mostPixels = 260_000_000;
const readKinds = ['jpg', 'png', 'webp', 'gif', 'tiff'];

export const damagedPicture = () => badRequest('这张图片不完整或已损坏，请重新选择。', 'file_damaged');

/** The number of pixels of all frames together. */
export const pixelsOf = ({ width, height, pages = 1 }: Metadata): number => width * height * pages;

/** Node has four threads for pictures, passwords and the disk together: one stays free, for saving. */
const inTurn = takeTurns(2);
/** Larger pictures take up to a gigabyte of memory each, and are processed one at a time. */
const mostPixelsBeside = 50_000_000;
const largeInTurn = takeTurns(1);

/**
 * Runs `draw` for a picture with that many pixels: two at a time for the whole service, but only one large
 * picture. `draw` must not call this itself: it could wait for ever.
 */
export const drawInTurn = <T>(pixels: number, draw: () => Promise<T>): Promise<T> =>
  pixels <= mostPixelsBeside ? inTurn(draw) : largeInTurn(() => inTurn(draw));

/** The same for an uploaded picture. Refuses the upload if the picture can't be read. */
export const drawSent = <T>(pixels: number, draw: () => Promise<T>): Promise<T> =>
  drawInTurn(pixels, draw).catch(() => {
    throw damagedPicture();
  });

/** The size and format of a picture; `undefined` for other files. Refuses a damaged or too large picture. */
export async function readMetadata(path: string): Promise<Metadata | undefined> {
  // Other files are not opened: with the first text in an SVG the library would settle its fonts, before ours
  // are ready.
  if (!readKinds.includes(pictureSuffix(await firstBytes(path)) ?? '')) return undefined;
  const read = await sharp(path, { limitInputPixels: false })
    .metadata()
    .catch(() => {
      throw damagedPicture();
    });
  if (read.width * read.height > mostPixels)
    throw badRequest('图片太大，单张不能超过 2.6 亿像素。', 'file_too_large');
  return read;
}

async function firstBytes(path: string): Promise<Uint8Array> {
  const file = await open(path);
  try {
    return (await file.read(new Uint8Array(12))).buffer;
  } finally {
    await file.close();
  }
}

/** Opens a picture the right way up and in sRGB. Without that, pictures with 16 bits would come out dull. */
export const openUpright = (path: string, options?: SharpOptions): Sharp =>
  sharp(path, options).autoOrient().pipelineColourspace('srgb');

/** Reads uploaded files. A refused one gives its name and the reason; the others are still taken. */
export async function readEach<Read>(
  files: readonly UploadedFile[],
  read: (file: UploadedFile) => Promise<Read>,
): Promise<{ readonly taken: readonly Read[]; readonly refusals: readonly string[] }> {
  const [taken, refusals]: [Read[], string[]] = [[], []];
  for (const [place, result] of (await Promise.allSettled(files.map(read))).entries()) {
    if (result.status === 'fulfilled') taken.push(result.value);
    else if (result.reason instanceof Refusal)
      refusals.push(`${files[place]!.name}：${result.reason.message}`);
    else throw result.reason;
  }
  return { taken, refusals };
}

/** The type and upright size of a picture; refuses other files and too large ones. */
export async function typeOfPicture({ path, size }: StoredFile) {
  if (size > mostPictureBytes) throw badRequest(`图片太大了，请选 ${mostMegabytes} MB 以内的图片。`);
  const read = await readMetadata(path);
  const ending = endings[read?.format ?? ''];
  if (!read || !ending) throw badRequest('只支持 JPG、PNG、WebP 和 GIF 图片。');
  return { type: `image/${read.format}`, ending, upright: read.autoOrient, pixels: pixelsOf(read) };
}

/** A picture for publishing, without metadata such as the location. All but GIFs are encoded anew. */
export async function withoutTraces(file: StoredFile): Promise<{ bytes: Uint8Array; ending: string }> {
  const { ending, pixels } = await typeOfPicture(file);
  if (ending === 'gif') {
    const bytes = cutGifTraces(await readFile(file.path));
    if (!bytes) throw damagedPicture();
    return { bytes, ending };
  }
  const bytes = await drawSent(pixels, () =>
    openUpright(file.path, { animated: true })
      .jpeg({ quality: 92, force: false })
      .webp({ quality: 92, force: false })
      .toBuffer(),
  );
  return { bytes, ending };
}

/** The path of public files. */
const openFolder = '/images/files/';

/** The public address of a stored file. No other file ever gets the same one. */
export const openAddress = (name: string): string => `${openFolder}${name}`;

/** The name of the stored file with this public address; empty for other addresses. */
export const openFileAt = (address: string): string =>
  address.startsWith(openFolder) ? address.slice(openFolder.length) : '';

/** Deletes the file with this public address. Other addresses are ignored. */
export function withdrawFile(store: Store, address: string): void {
  const name = openFileAt(address);
  if (name) store.removeFile(name);
}
