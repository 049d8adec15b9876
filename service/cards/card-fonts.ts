/*
 * Lists the display fonts with their licences and sends their slices, both taken from modules that
 * Vite makes of the font folder.
 */
import { notFound, openGet, type Route } from '../core/area.ts';
import { fileReply } from '../core/file-reply.ts';
import cardFonts from './fonts/fonts.json' with { type: 'json' };

/**
 * Each entry is a function that loads its slice when called; the licences below are loaded at
 * once, as the list needs them all.
 */
const files = import.meta.glob<string>('./fonts/*.woff', { query: '?inline', import: 'default' });
const licences = import.meta.glob<string>('./fonts/*.txt', { query: '?raw', import: 'default', eager: true });

export { cardFonts };

const folder = '/media/card-fonts/';

/** The display fonts of cards, cut into slices by how common their characters are. */
export const cardFontRoutes: readonly Route[] = [
  openGet('/api/app/v1/creator/fonts', () => ({
    fonts: cardFonts.map(({ code, label, license, slices }) => ({
      code,
      label,
      license_text: licences[`./fonts/${license}`] ?? '',
      slices: slices.map(({ file, ...slice }) => ({ url: `${folder}${file}`, ...slice })),
    })),
  })),

  openGet(`${folder}:name`, async (call) => {
    // A name that the pattern didn't match has no entry and ends as not found.
    const dataUrl = await files[`./fonts/${call.params.name}`]?.();
    if (dataUrl === undefined) throw notFound('字体不存在。');
    // The font's bytes begin after the first comma of the data URL.
    const bytes = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64');
    return fileReply(call, bytes, 'font/woff');
  }),
];
