import { existsSync, renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import sharp, { type OverlayOptions, type Sharp } from 'sharp';
import type { PictureSize } from '../../src/images/pixels/draw-part.ts';
import { fitLongSide } from '../../src/images/pixels/pixel-rect.ts';
import { limitSize, measuredSideOf } from '../../src/images/pixels/size-limit.ts';
import type { StoredFile } from '../core/area.ts';
import { cacheFolder } from '../core/cache-folder.ts';
import { drawingFonts, drawnText, prepareDrawingFonts } from '../core/drawing-fonts.ts';
import { drawInTurn } from '../core/picture-files.ts';
import { sampleBytes } from '../samples/sample-bytes.ts';
import { type Picture, type SampleView, sampleKey } from './picture.ts';

/** The longer sides of what is shown, and the limit of what is shown large. */
const edges = { small: 420, thumb: 720, standard: 960, high: 2560 };
export type ShownAs = keyof typeof edges;

/** The sizes that clients ask for. Two are for those who save data. */
const sizes: Readonly<Record<string, ShownAs>> = {
  thumb: 'thumb',
  'low-card': 'small',
  'low-view': 'standard',
  standard: 'standard',
  high: 'high',
};

export const shownAs = (size: string): ShownAs | undefined =>
  Object.hasOwn(sizes, size) ? sizes[size] : undefined;

/**
 * The size in which an upright picture is shown. Only in the largest must the text of a long screenshot stay
 * readable.
 */
export const shownSize = ({ width, height }: PictureSize, size: ShownAs): PictureSize =>
  size === 'high' ? limitSize({ width, height }, edges.high) : fitLongSide(width, height, edges[size]);

export interface Drawn {
  readonly type: string;
  readonly content: Uint8Array | StoredFile;
}

/** A picture's bytes in one of its sizes: turned, with the mark in its corner. Nothing for a size that it lacks. */
export async function drawPicture(picture: Picture, size: string): Promise<Drawn | undefined> {
  const { sample = '', turns, mark, view, hasOriginal } = picture;
  const wanted = shownAs(size);
  if (!wanted && !(size === 'original' && hasOriginal)) return undefined;
  const bytes = await sampleBytes(sample, wanted === 'small' ? 'thumb' : 'standard');
  if (!bytes) return undefined;
  if (!wanted) return { type: 'image/jpeg', content: await originalOf(picture, bytes) };

  const shown = wanted === 'high' && !hasOriginal ? 'standard' : wanted;
  const isDrawnAlready = shown === 'small' || shown === 'standard';
  if (isDrawnAlready && !turns && !mark && !view) return { type: 'image/webp', content: bytes };
  return turnAndMark(bytes, picture, shown);
}

/** The picture as its maker has turned it. Of a drawn sample it may show only a part. */
const openTurned = async (source: Buffer | string, { turns = 0, view }: Picture): Promise<Sharp> =>
  (view ? await cutOut(source, view) : sharp(source)).rotate(turns * 90);

/** Drawn by itself: the library has an order of its own for cutting, mirroring and turning. */
async function cutOut(source: Buffer | string, { left, top, share, isMirrored }: SampleView): Promise<Sharp> {
  const sample = sharp(source);
  const { width, height } = await sample.metadata();
  const part = {
    left: Math.floor(width * left),
    top: Math.floor(height * top),
    width: Math.floor(width * share),
    height: Math.floor(height * share),
  };
  const drawn = sample.extract(part).flop(isMirrored).raw();
  const { data, info } = await drawn.toBuffer({ resolveWithObject: true });
  return sharp(data, { raw: info });
}

/** An upright picture in one of the sizes in which it is shown. */
export async function turnAndMark(source: Buffer | string, picture: Picture, size: ShownAs): Promise<Drawn> {
  const { mark } = picture;
  const shown = shownSize(picture, size);
  const { width, height } = shown;
  // A long name is written smaller: the mark must fit into the picture.
  const letter = mark && Math.min(measuredSideOf(shown) * 0.028, width / (mark.length + 2), height / 3);
  const over = letter ? [await inCorner(mark, letter)] : [];
  const content = await drawInTurn(width * height, async () => {
    const turned = await openTurned(source, picture);
    return turned.resize(width, height, { fit: 'fill' }).composite(over).jpeg({ quality: 82 }).toBuffer();
  });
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
function originalOf(picture: Picture, bytes: Buffer): Promise<StoredFile> {
  const { turns = 0, width, height } = picture;
  const path = join(cacheFolder('originals-1'), `${sampleKey(picture)}-${turns}-${width}x${height}.jpg`);
  const draw = async () => {
    if (!existsSync(path)) {
      const noise = { type: 'gaussian', mean: 128, sigma: 24 } as const;
      const grain = sharp({
        create: { width: 1024, height: 1024, channels: 3, background: '#808080', noise },
      });
      const input = await grain.greyscale().png().toBuffer();
      const over = [
        { input, tile: true, blend: 'soft-light' as const },
        await inCorner(`${width} × ${height}`, 40),
      ];
      await drawInTurn(width * height, async () => {
        const turned = await openTurned(bytes, picture);
        const sized = turned.resize(width, height, { fit: 'fill' });
        return sized.composite(over).jpeg({ quality: 70 }).toFile(`${path}.${process.pid}`);
      });
      renameSync(`${path}.${process.pid}`, path);
    }
    return { path, size: statSync(path).size };
  };
  const running = drawing.get(path) ?? draw().finally(() => drawing.delete(path));
  drawing.set(path, running);
  return running;
}
