import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { cacheFolder } from './cache-folder.ts';
import { escapeMarkup } from './escape-markup.ts';

// Pictures need Chinese text and emoji on every machine, whatever fonts it has. The drawing library takes
// fonts from a folder and can't read compressed ones, so the project's own fonts are unpacked once, into the
// cache folder.

export const drawingFont = 'Noto Sans SC Variable';

/** A text for a drawing. Skin tones are left out: the font would draw each as a sign of its own. */
export const drawnText = (content: string): string =>
  escapeMarkup(content.replace(/\p{Emoji_Modifier}/gu, ''));

const config = (folder: string) => `<?xml version="1.0"?>
<!DOCTYPE fontconfig SYSTEM "urn:fontconfig:fonts.dtd">
<fontconfig>
  <include ignore_missing="yes">/etc/fonts/fonts.conf</include>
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

/** The needed files of each package. Emoji are black and white: coloured ones would not be drawn at all. */
const packages = [
  ['@fontsource-variable/noto-sans-sc', /-wght-normal\.woff2$/],
  ['@fontsource/noto-emoji', /-(?:500|700)-normal\.woff2$/],
  ['@fontsource/noto-sans-symbols-2', /-symbols-400-normal\.woff2$/],
] as const;

async function unpackFonts(): Promise<void> {
  const require = createRequire(import.meta.url);
  const found = packages.map(([name, wanted]) => {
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
