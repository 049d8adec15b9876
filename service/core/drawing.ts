import sharp from 'sharp';
import { encode } from 'uqr';
import { drawingFont, prepareDrawingFonts } from './drawing-fonts.ts';
import { escapeMarkup } from './escape-markup.ts';

export const ink = '#24212A';
export const muted = '#5E5868';
export const line = '#ECEAF0';
export const pictureWidth = 1080;

/** A picture as it is drawn: its height and the SVG elements in it. */
export interface Drawing {
  readonly height: number;
  readonly elements: readonly string[];
}

interface TextLook {
  readonly size: number;
  readonly color?: string;
  readonly weight?: number;
  readonly anchor?: 'start' | 'middle' | 'end';
}

/** One line of text, its foot at y. */
export function text(x: number, y: number, content: string, look: TextLook): string {
  const { size, color = ink, weight = 500, anchor = 'start' } = look;
  return `<text x="${x}" y="${y}" font-size="${size}" font-weight="${weight}" fill="${color}" text-anchor="${anchor}">${escapeMarkup(content)}</text>`;
}

export const box = (x: number, y: number, width: number, height: number, fill: string, radius = 0): string =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="${radius}" fill="${fill}"/>`;

/** A square code that leads a camera to the address. */
export function drawCode(x: number, y: number, size: number, address: string): string[] {
  const { data } = encode(address, { border: 0 });
  const dot = size / data.length;
  return data.flatMap((row, top) =>
    row.flatMap((isDark, left) =>
      isDark ? [box(x + left * dot, y + top * dot, dot + 0.3, dot + 0.3, ink)] : [],
    ),
  );
}

/** Cuts what is wider than that many Chinese characters; Latin ones count half. */
export function shorten(content: string, width: number): string {
  let used = 0;
  let kept = '';
  for (const character of content) {
    used += (character.codePointAt(0) ?? 0) < 0x2e80 ? 0.55 : 1;
    if (used > width) return `${kept}…`;
    kept += character;
  }
  return kept;
}

const fonts = `'${drawingFont}',sans-serif`;

export async function toPng({ height, elements }: Drawing): Promise<Uint8Array> {
  await prepareDrawingFonts();
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${pictureWidth}" height="${height}" font-family="${fonts}">${box(0, 0, pictureWidth, height, '#fff')}${elements.join('')}</svg>`;
  return await sharp(Buffer.from(svg)).png({ palette: true }).toBuffer();
}
