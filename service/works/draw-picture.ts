import { renameSync, statSync } from 'node:fs';
import { join } from 'node:path';
import sharp, { type Sharp } from 'sharp';
import type { StoredFile } from '../core/area.ts';
import { cacheFolder } from '../core/cache-folder.ts';
import { drawingFont, prepareDrawingFonts } from '../core/drawing-fonts.ts';
import { escapeMarkup } from '../core/escape-markup.ts';
import { sampleBytes } from '../samples/sample-bytes.ts';
import type { Picture } from './picture.ts';

/** The longer side of what is shown large. */
const highEdge = 2560;

/** The sizes that clients ask for, and the drawn one that they are made from. */
const sizes = {
  thumb: 'thumb',
  'low-card': 'thumb',
  'low-view': 'standard',
  standard: 'standard',
  high: 'standard',
  original: 'standard',
} as const;

interface Drawn {
  readonly type: string;
  readonly content: Uint8Array | StoredFile;
}

/** A picture's bytes in one of its sizes: turned, with the mark in its corner. Nothing for a size that it lacks. */
export async function drawPicture(picture: Picture, size: string): Promise<Drawn | undefined> {
  const { sample, turns = 0, mark, hasOriginal } = picture;
  const source = Object.hasOwn(sizes, size) ? sizes[size as keyof typeof sizes] : undefined;
  if (!source || (size === 'original' && !hasOriginal)) return undefined;
  const bytes = await sampleBytes(sample, source);
  if (!bytes) return undefined;
  if (size === 'original') return { type: 'image/jpeg', content: await originalOf(picture, bytes) };

  const isEnlarged = size === 'high' && hasOriginal;
  if (!turns && !mark && !isEnlarged) return { type: 'image/webp', content: bytes };
  const upright = sharp(bytes).rotate(turns * 90);
  const sized = isEnlarged ? upright.resize(highEdge, highEdge, { fit: 'inside' }) : upright;
  const marked = mark ? await withMark(sized, mark) : sized;
  return { type: 'image/jpeg', content: await marked.jpeg({ quality: 82 }).toBuffer() };
}

async function withMark(picture: Sharp, mark: string): Promise<Sharp> {
  await prepareDrawingFonts();
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const size = Math.max(width, height) * 0.028;
  const text = `<text x="${width - size}" y="${height - size}" text-anchor="end" font-family="'${drawingFont}',sans-serif"
font-size="${size}" font-weight="700" fill="#fff" fill-opacity="0.85" stroke="#000" stroke-opacity="0.3"
stroke-width="${size / 12}" paint-order="stroke">${escapeMarkup(mark)}</text>`;
  const layer = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${text}</svg>`;
  return sharp(data, { raw: { width, height, channels } }).composite([{ input: Buffer.from(layer) }]);
}

const drawing = new Map<string, Promise<StoredFile>>();

/** The file as it came from the camera, with its grain. Drawing one takes seconds: each is drawn once. */
function originalOf({ sample, turns = 0, width, height }: Picture, bytes: Buffer): Promise<StoredFile> {
  const path = join(cacheFolder('originals-1'), `${sample}-${turns}-${width}x${height}.jpg`);
  const draw = async () => {
    if (!statSync(path, { throwIfNoEntry: false })) {
      const noise = { type: 'gaussian', mean: 128, sigma: 12 } as const;
      const grain = sharp({
        create: { width: 1024, height: 1024, channels: 3, background: '#808080', noise },
      });
      await sharp(bytes)
        .rotate(turns * 90)
        .resize(width, height, { fit: 'fill' })
        .composite([{ input: await grain.png().toBuffer(), tile: true, blend: 'soft-light' }])
        .jpeg({ quality: 70 })
        .toFile(`${path}.${process.pid}`);
      renameSync(`${path}.${process.pid}`, path);
    }
    return { path, size: statSync(path).size };
  };
  const running = drawing.get(path) ?? draw().finally(() => drawing.delete(path));
  drawing.set(path, running);
  return running;
}
