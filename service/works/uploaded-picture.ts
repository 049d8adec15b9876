import sharp from 'sharp';
import type { StoredFile } from '../core/area.ts';
import { drawInTurn, openUpright, shownTypeOf } from '../core/picture-files.ts';
import type { Store } from '../core/store.ts';
import { type Drawn, drawPicture, type ShownAs, shownAs, shownSize, turnAndMark } from './draw-picture.ts';
import type { Picture, PictureFiles } from './picture.ts';

/** Draws the sizes of an uploaded picture. They stand upright, whatever way the camera was held. */
export async function drawSizes(
  store: Store,
  { path }: StoredFile,
  upright: Pick<Picture, 'width' | 'height'>,
): Promise<PictureFiles> {
  const sizeOf = (size: ShownAs) => {
    const { width, height } = shownSize(upright, size);
    return { width, height, fit: 'fill' } as const;
  };
  const { data, info } = await drawInTurn(upright.width * upright.height, () =>
    openUpright(path, { failOn: 'truncated' })
      .resize(sizeOf('high'))
      .flatten({ background: '#fff' })
      .toColourspace('srgb')
      .raw()
      .toBuffer({ resolveWithObject: true }),
  );
  const { width, height, channels } = info;
  const draw = (size: ShownAs) =>
    drawInTurn(width * height, () =>
      sharp(data, { raw: { width, height, channels } }).resize(sizeOf(size)).jpeg({ quality: 82 }).toBuffer(),
    );
  const [thumb, standard, high] = await Promise.all([draw('small'), draw('standard'), draw('high')]);
  const kept: string[] = [];
  const keep = (bytes: Uint8Array) => {
    kept.push(store.keepBytes(bytes, 'jpg'));
    return kept.at(-1)!;
  };
  try {
    return { thumb: keep(thumb), standard: keep(standard), high: keep(high) };
  } catch (error) {
    for (const name of kept) store.removeFile(name);
    throw error;
  }
}

/** The stored file that each size is made from. */
const sources = { small: 'thumb', thumb: 'standard', standard: 'standard', high: 'high' } as const;

/** A picture in one of its sizes, whether somebody has uploaded it or it is a drawn one. */
export const drawSize = (store: Store, picture: Picture, size: string): Promise<Drawn | undefined> =>
  picture.files ? drawUploaded(store, picture, size) : drawPicture(picture, size);

/**
 * The uploaded picture in one of the sizes, turned and with its watermark; `undefined` if it has no such
 * size.
 */
async function drawUploaded(store: Store, picture: Picture, size: string): Promise<Drawn | undefined> {
  const { files, turns, mark } = picture;
  if (size === 'original') return drawOriginal(store, picture);
  const shown = shownAs(size);
  const file = shown && files && store.findFile(files[sources[shown]]);
  if (!file) return undefined;
  if (shown !== 'thumb' && !turns && !mark) return { type: 'image/jpeg', content: file };
  return turnAndMark(file.path, picture, shown);
}

/** The picture at full size, without what the camera wrote beside it: that may say where somebody lives. */
async function drawOriginal(
  store: Store,
  { files, turns = 0, width, height }: Picture,
): Promise<Drawn | undefined> {
  const name = files?.original ?? '';
  const file = store.findFile(name);
  if (!file) return undefined;
  const upright = openUpright(file.path).rotate(turns * 90);
  const type = shownTypeOf(name);
  const isJpeg = type === 'image/jpeg';
  const drawn = isJpeg ? upright.jpeg({ quality: 95 }) : upright.png();
  const content = await drawInTurn(width * height, () => drawn.toBuffer());
  return { type: isJpeg ? type : 'image/png', content };
}

/** The very file that was uploaded, for its maker. */
export function untouchedFile(store: Store, { files }: Picture): Drawn | undefined {
  const name = files?.original ?? '';
  const content = store.findFile(name);
  return content && { type: shownTypeOf(name) ?? 'image/tiff', content };
}
