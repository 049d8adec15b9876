import sharp, { type OverlayOptions } from 'sharp';
import { encode } from 'uqr';
import type { StoredFile } from './area.ts';
import { drawingFonts, drawnText, prepareDrawingFonts } from './drawing-fonts.ts';
import { drawInTurn } from './picture-files.ts';

export const ink = '#24212A';
export const muted = '#5E5868';
export const line = '#ECEAF0';
export const pictureWidth = 1080;

/** A photo within a picture. */
export interface PlacedPhoto {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  /** The whole photo is shown, with white beside it; otherwise it is cut to fill its place. */
  readonly isWhole?: boolean;
  /** The radius of its corners. */
  readonly radius?: number;
  /** Gives `undefined` for a photo that is missing. */
  readonly read: () => Promise<Uint8Array | StoredFile | undefined>;
}

/** A picture as it is drawn: its height, the SVG elements in it and the photos over them. */
export interface Drawing {
  readonly height: number;
  readonly elements: readonly string[];
  readonly photos?: readonly PlacedPhoto[];
}

interface TextLook {
  readonly size: number;
  readonly color?: string;
  readonly weight?: number;
  readonly anchor?: 'start' | 'middle' | 'end';
}

/** One line of text, with its baseline at `y`. */
export function text(x: number, y: number, content: string, look: TextLook): string {
  const { size, color = ink, weight = 500, anchor = 'start' } = look;
  return `<text x="${x}" y="${y}" font-size="${size}" font-weight="${weight}" fill="${color}" text-anchor="${anchor}">${drawnText(content)}</text>`;
}

export const box = (x: number, y: number, width: number, height: number, fill: string, radius = 0): string =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}"/>`;

/** A QR code with the address. */
export function drawCode(x: number, y: number, size: number, address: string): string[] {
  const { data } = encode(address, { border: 0 });
  const dots = data.flatMap((row, top) =>
    row.flatMap((isDark, left) => (isDark ? [`M${left} ${top}h1v1h-1z`] : [])),
  );
  const place = `translate(${x} ${y}) scale(${size / data.length})`;
  // Softened edges would leave light lines between the dots.
  return [`<path transform="${place}" shape-rendering="crispEdges" fill="${ink}" d="${dots.join('')}"/>`];
}

/** Characters that join others into one sign, or change the sign before them. They have no width. */
const joining = /[\p{M}\p{Emoji_Modifier}\u200d]/u;
/** The widths of the letters from the space to "~", in hundredths of the font size, where they are boldest. */
// biome-ignore format: a long list
const letterWidths = [20, 38, 63, 66, 67, 105, 70, 37, 39, 39, 61, 70, 38, 48, 38, 41, 71, 45, 65, 67, 70, 65, 68, 60, 68, 68, 38, 38, 70, 70, 70, 60, 106, 80, 67, 75, 72, 61, 59, 76, 75, 29, 60, 76, 57, 96, 77, 78, 66, 79, 67, 67, 69, 72, 80, 108, 79, 78, 70, 39, 41, 39, 50, 50, 40, 60, 65, 61, 65, 61, 42, 65, 65, 30, 30, 61, 30, 95, 65, 63, 65, 65, 44, 59, 40, 65, 63, 88, 61, 64, 59, 51, 41, 51, 70];
/** The width in Chinese characters. Letters with accents are as wide as without; other signs are guessed. */
const widthOf = (character: string) => {
  if (joining.test(character)) return 0;
  const known = letterWidths[character.normalize('NFD').charCodeAt(0) - 32];
  return known === undefined ? (character < '\u2014' ? 0.7 : 1) : known / 100;
};
export const roomOf = (words: string): number =>
  [...words].reduce((sum, character) => sum + widthOf(character), 0);

/** Pieces that a line break does not cut: a word, or a character with the punctuation around it. */
const pieces =
  /[（《「“]*(?:[\p{Script=Latin}\d@.:/%+_-]+|\p{Regional_Indicator}{2}|.(?:[\p{M}\p{Emoji_Modifier}]|\u200d.)*)[，。、；：！？）》」”…]*/gu;
const lastMark = /[，。、；：！？）》」”]$/u;

/** Breaks a text into lines of `width` Chinese characters. Punctuation at the end of a line may stick out. */
export function wrap(content: string, width: number): string[] {
  return content.split('\n').flatMap((paragraph) => {
    const lines = [''];
    let used = 0;
    const add = (part: string) => {
      if (used > 0 && used + roomOf(part.replace(lastMark, '')) > width) {
        lines.push('');
        used = 0;
        if (part === ' ') return;
      }
      lines[lines.length - 1] += part;
      used += roomOf(part);
    };
    for (const piece of paragraph.match(pieces) ?? []) {
      // A web address may be longer than a line: it is cut anywhere.
      if (roomOf(piece) <= width) add(piece);
      else for (const character of piece) add(character);
    }
    return lines;
  });
}

/** Cuts a text to the `width` of that many Chinese characters. */
export function shorten(content: string, width: number): string {
  if (roomOf(content) <= width) return content;
  let used = roomOf('…');
  let kept = '';
  for (const character of content) {
    used += widthOf(character);
    if (used > width) break;
    kept += character;
  }
  return `${kept}…`;
}

async function develop(place: PlacedPhoto): Promise<OverlayOptions[]> {
  const { left, top, width, height, isWhole, radius = 0, read } = place;
  const photo = await read();
  if (!photo) return [];
  const sized = sharp('path' in photo ? photo.path : photo).resize(width, height, {
    fit: isWhole ? 'contain' : 'cover',
    background: '#fff',
  });
  if (radius > 0) {
    const shape = `<svg width="${width}" height="${height}">${box(0, 0, width, height, '#fff', radius)}</svg>`;
    sized.composite([{ input: Buffer.from(shape), blend: 'dest-in' }]).png({ compressionLevel: 1 });
  }
  return [{ input: await drawInTurn(width * height, () => sized.toBuffer()), left, top }];
}

export async function toPng({ height, elements, photos = [] }: Drawing): Promise<Uint8Array> {
  await prepareDrawingFonts();
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${pictureWidth}" height="${height}" font-family="${drawingFonts}">${box(0, 0, pictureWidth, height, '#fff')}${elements.join('')}</svg>`;
  const placed = await Promise.all(photos.map(develop));
  const drawn = sharp(Buffer.from(svg)).composite(placed.flat()).png({ compressionLevel: 6 });
  return drawInTurn(pictureWidth * height, () => drawn.toBuffer());
}
