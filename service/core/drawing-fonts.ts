import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { cacheFolder } from './cache-folder.ts';
import { escapeMarkup } from './escape-markup.ts';

// Pictures look the same on every machine: the project's own fonts are the only ones that they use. The drawing
// library takes fonts from a folder and can't read compressed ones, so they are unpacked once, into the cache folder.

/**
 * Each character comes from the first of these fonts that has it, so the letters are those of the app. The last one
 * is coarse, but has nearly every character there is.
 */
const fonts = [
  ['Inter', '@fontsource-variable/inter', /-wght-normal\.woff2$/],
  ['Noto Sans SC Thin', '@fontsource-variable/noto-sans-sc', /-wght-normal\.woff2$/],
  // Black and white: coloured emoji would be drawn as black shapes.
  ['Noto Emoji', '@fontsource/noto-emoji', /-(?:500|700)-normal\.woff2$/],
  ['DejaVu Sans', '@fontsource/dejavu-sans', /-(?:400|700)-normal\.woff2$/],
  ['Noto Sans Thai', '@fontsource/noto-sans-thai', /-thai-(?:400|700)-normal\.woff2$/],
  ['Noto Sans Symbols 2', '@fontsource/noto-sans-symbols-2', /-symbols-400-normal\.woff2$/],
  ['UnifontExMono', '@fontsource/unifontex', /-400-normal\.woff2$/],
] as const;

/** The `font-family` of every drawn text. */
export const drawingFonts = fonts.map(([family]) => `'${family}'`).join();

/** Shades of skin, which would be drawn as signs of their own, and hieroglyphs, which no font here has. */
const undrawn = /[\p{Emoji_Modifier}\u{12000}-\u{169ff}]/gu;
/** A sign under an accent, as the eyes of (๑•̀ㅂ•́)و. Only this font puts the accent above the sign. */
const accented = /(?:&\w+;|[^\s;])[\u0300-\u036f]+/gu;

/** A text for a drawing. */
export const drawnText = (content: string): string =>
  escapeMarkup(content.normalize().replace(undrawn, '')).replace(
    accented,
    '<tspan font-family="DejaVu Sans">$&</tspan>',
  );

const config = (folder: string) => `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "urn:fontconfig:fonts.dtd">
<fontconfig>
  <alias binding="strong"><family>emoji</family><prefer><family>Noto Emoji</family></prefer></alias>
  <dir>${folder}</dir>
  <cachedir>${join(folder, 'cache')}</cachedir>
</fontconfig>`;

let ready: Promise<void> | undefined;

/** Must have ended before the first text is drawn. */
export function prepareDrawingFonts(): Promise<void> {
  ready ??= unpackFonts().catch(() => {
    // then the text is drawn with the machine's own fonts
  });
  return ready;
}

async function unpackFonts(): Promise<void> {
  const require = createRequire(import.meta.url);
  const found = fonts.map(([, name, wanted]) => {
    const packageFile = require.resolve(`${name}/package.json`);
    const { version } = JSON.parse(readFileSync(packageFile, 'utf8')) as { version: string };
    return { packed: join(dirname(packageFile), 'files'), wanted, version };
  });
  const folder = cacheFolder(`drawing-fonts-${found.map(({ version }) => version).join('-')}`);
  const file = join(folder, 'fonts.conf');
  const known = existsSync(file) ? readFileSync(file, 'utf8') : undefined;
  if (known === undefined) {
    const { decompress } = (await import('wawoff2')).default;
    for (const { packed, wanted } of found) {
      for (const name of readdirSync(packed).filter((one) => wanted.test(one))) {
        writeFileSync(join(folder, `${name}.ttf`), await decompress(readFileSync(join(packed, name))));
      }
    }
  }
  // Written last: a folder with this file is complete. It contains the path of the folder, which changes when the
  // project is moved or copied.
  if (known !== config(folder)) {
    writeFileSync(`${file}.new`, config(folder));
    renameSync(`${file}.new`, file);
  }
  process.env.FONTCONFIG_FILE = file;
}
