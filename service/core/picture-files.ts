import { open, readFile } from 'node:fs/promises';
import sharp, { type Metadata, type Sharp, type SharpOptions } from 'sharp';
import { pictureSuffix } from '../../src/images/picture-kind.ts';
import { badRequest, Refusal, type StoredFile, type UploadedFile } from './area.ts';
import { cutGifTraces } from './gif-traces.ts';
import type { Store } from './store.ts';
import { takeTurns } from './turns.ts';

export const mostPictureBytes = 30 * 1024 * 1024;
const endings: Readonly<Record<string, string>> = { jpeg: 'jpg', png: 'png', webp: 'webp', gif: 'gif' };

const shownTypes: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
};

/** The type of a stored picture; nothing for one that not every browser shows. */
export const shownTypeOf = (name: string): string | undefined => shownTypes[name.split('.').pop() ?? ''];

/** Drawn whole, a larger one would take all the memory there is. */
const mostPixels = 260_000_000;
const readKinds = ['jpg', 'png', 'webp', 'gif', 'tiff'];

export const damagedPicture = () => badRequest('这张图片不完整或已损坏，请重新选择。', 'file_damaged');

/** Of all its frames. */
export const pixelsOf = ({ width, height, pages = 1 }: Metadata): number => width * height * pages;

/** Node has four threads for pictures and for the disk together: whoever saves must not wait behind pictures. */
const inTurn = takeTurns(2);
/** Larger ones take up to a gigabyte each. */
const mostPixelsBeside = 50_000_000;
const largeInTurn = takeTurns(1);

/**
 * Draws a picture out of one with so many pixels: two at a time, large ones one after the other, whoever wants them.
 * None may wait for another one in its turn.
 */
export const drawInTurn = <T>(pixels: number, draw: () => Promise<T>): Promise<T> =>
  pixels <= mostPixelsBeside ? inTurn(draw) : largeInTurn(() => inTurn(draw));

/** The same for a picture that somebody has just sent; refuses one that can't be drawn. */
export const drawSent = <T>(pixels: number, draw: () => Promise<T>): Promise<T> =>
  drawInTurn(pixels, draw).catch(() => {
    throw damagedPicture();
  });

/** What a picture says of itself; nothing for a file of another kind. Refuses one that can't be drawn. */
export async function readMetadata(path: string): Promise<Metadata | undefined> {
  // No other file is opened: from the first text in a drawing on, it is settled which fonts there are.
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

/** A picture the right way up, in the colours of a screen: those of 16 bits would come out dull otherwise. */
export const openUpright = (path: string, options?: SharpOptions): Sharp =>
  sharp(path, options).autoOrient().pipelineColourspace('srgb');

/** Reads what came with a request. A file that can't be taken leaves the others alone; its name and the reason stay. */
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

/** What kind of picture a file is, and its size upright; refuses what no phone could show. */
export async function typeOfPicture({ path, size }: StoredFile) {
  if (size > mostPictureBytes) throw badRequest('图片太大了，请选 30 MB 以内的图片。');
  const read = await readMetadata(path);
  const ending = endings[read?.format ?? ''];
  if (!read || !ending) throw badRequest('只支持 JPG、PNG、WebP 和 GIF 图片。');
  return { type: `image/${read.format}`, ending, upright: read.autoOrient, pixels: pixelsOf(read) };
}

/** A picture that others will see: drawn anew it no longer says where it was taken. A GIF stays as it is drawn. */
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

/** Where files lie that everybody may see. */
const openFolder = '/images/files/';

/** Where everybody sees a stored file; no other file ever has this address. */
export const openAddress = (name: string): string => `${openFolder}${name}`;

/** The name of the file that everybody sees there; empty for other addresses. */
export const openFileAt = (address: string): string =>
  address.startsWith(openFolder) ? address.slice(openFolder.length) : '';

/** Removes what was published there; other addresses are left alone. */
export function withdrawFile(store: Store, address: string): void {
  const name = openFileAt(address);
  if (name) store.removeFile(name);
}
