import { existsSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import sharp, { type OverlayOptions } from 'sharp';
import type { PictureSize } from '../../src/images/pixels/draw-part.ts';
import { fitLongSide } from '../../src/images/pixels/pixel-rect.ts';
import { limitSize, measuredSideOf } from '../../src/images/pixels/size-limit.ts';
import type { StoredFile } from '../core/area.ts';
import { cacheFolder } from '../core/cache-folder.ts';
import { drawingFonts, drawnText, prepareDrawingFonts } from '../core/drawing-fonts.ts';
import { drawInTurn } from '../core/picture-files.ts';
import { sampleBytes } from '../samples/sample-bytes.ts';
import type { Picture } from './picture.ts';

/** The sizes that clients ask for, and the drawn picture that each is made from. */
const sources = {
  thumb: 'thumb',
  'low-card': 'thumb',
  'low-view': 'standard',
  standard: 'standard',
  high: 'standard',
  original: 'standard',
} as const;

/** The longer sides of the drawn pictures, and the limit of what is shown large. */
export const edges = { thumb: 420, standard: 960, high: 2560 };

/**
 * The size in which an upright picture is shown. Only in the largest must the text of a long screenshot stay
 * readable.
 */
export const shownSize = ({ width, height }: PictureSize, size: keyof typeof edges): PictureSize =>
  size === 'high' ? limitSize({ width, height }, edges.high) : fitLongSide(width, height, edges[size]);

export interface Drawn {
  readonly type: string;
  readonly content: Uint8Array | StoredFile;
}

/** A picture's bytes in one of its sizes: turned, with the mark in its corner. Nothing for a size that it lacks. */
export async function drawPicture(picture: Picture, size: string): Promise<Drawn | undefined> {
  const { sample = '', turns = 0, mark, hasOriginal } = picture;
  if (!Object.hasOwn(sources, size) || (size === 'original' && !hasOriginal)) return undefined;
  const source = sources[size as keyof typeof sources];
  const bytes = await sampleBytes(sample, source);
  if (!bytes) return undefined;
  if (size === 'original') return { type: 'image/jpeg', content: await originalOf(picture, bytes) };

  const isEnlarged = size === 'high' && hasOriginal;
  if (!turns && !mark && !isEnlarged) return { type: 'image/webp', content: bytes };
  return turnAndMark(bytes, picture, isEnlarged ? 'high' : source);
}

/** An upright picture in one of the sizes in which it is shown. */
export async function turnAndMark(
  source: Buffer | string,
  picture: Picture,
  size: keyof typeof edges,
): Promise<Drawn> {
  const { turns = 0, mark } = picture;
  const shown = shownSize(picture, size);
  const { width, height } = shown;
  const sized = sharp(source)
    .rotate(turns * 90)
    .resize(width, height, { fit: 'fill' });
  if (mark) {
    // A long name is written smaller: the mark must fit into the picture.
    const size = Math.min(measuredSideOf(shown) * 0.028, width / (mark.length + 2), height / 3);
    sized.composite([await inCorner(mark, size)]);
  }
  const content = await drawInTurn(width * height, () => sized.jpeg({ quality: 82 }).toBuffer());
  return { type: 'image/jpeg', content };
}

/** A line of text for the corner at the lower right. */
async function inCorner(text: string, size: number): Promise<OverlayOptions> {
  await prepareDrawingFonts();
  const [width, height] = [Math.ceil(size * (text.length + 1)), Math.ceil(size * 2)];
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
<text x="${width - size * 0.8}" y="${height - size * 0.8}" text-anchor="end" font-family="${drawingFonts}"
font-size="${size}" font-weight="700" fill="#fff" fill-opacity="0.85" stroke="#000" stroke-opacity="0.3"
stroke-width="${size / 12}" paint-order="stroke">${drawnText(text)}</text></svg>`;
  return { input: Buffer.from(svg), gravity: 'southeast' };
}

const drawing = new Map<string, Promise<StoredFile>>();

/**
 * An original as if from a camera: with grain, and with its size written into it, which the smaller files
 * lack. Drawing one takes seconds: each is drawn once.
 */
function originalOf({ sample, turns = 0, width, height }: Picture, bytes: Buffer): Promise<StoredFile> {
  const path = join(cacheFolder('originals-1'), `${sample}-${turns}-${width}x${height}.jpg`);
  const draw = async () => {
    if (!existsSync(path)) {
      const noise = { type: 'gaussian', mean: 128, sigma: 24 } as const;
      const grain = sharp({
        create: { width: 1024, height: 1024, channels: 3, background: '#808080', noise },
      });
      const input = await grain.greyscale().png().toBuffer();
      const drawn = sharp(bytes)
        .rotate(turns * 90)
        .resize(width, height, { fit: 'fill' })
        .composite([{ input, tile: true, blend: 'soft-light' }, await inCorner(`${width} × ${height}`, 40)])
        .jpeg({ quality: 70 });
      await drawInTurn(width * height, () => drawn.toFile(`${path}.${process.pid}`));
      renameSync(`${path}.${process.pid}`, path);
    }
    return { path, size: statSync(path).size };
  };
  const running = drawing.get(path) ?? draw().finally(() => drawing.delete(path));
  drawing.set(path, running);
  return running;
}
