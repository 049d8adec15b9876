import { existsSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { cacheFolder } from './cache-folder.ts';

// Pictures carry Chinese text on every machine, whatever fonts it has. The drawing library finds fonts by
// folder and reads no packed ones, so the project's own font is unpacked once, beside the packages.

export const drawingFont = 'Noto Sans SC Variable';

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
    // the machine's own fonts draw the text then
  });
  return ready;
}

async function unpackFonts(): Promise<void> {
  const require = createRequire(import.meta.url);
  const packageFile = require.resolve('@fontsource-variable/noto-sans-sc/package.json');
  const { version } = JSON.parse(readFileSync(packageFile, 'utf8')) as { version: string };
  const folder = cacheFolder(`drawing-font-${version}`);
  const file = join(folder, 'fonts.conf');
  if (!existsSync(file)) {
    const { decompress } = (await import('wawoff2')).default;
    const packed = join(dirname(packageFile), 'files');
    for (const name of readdirSync(packed).filter((one) => one.endsWith('-wght-normal.woff2'))) {
      writeFileSync(join(folder, `${name}.ttf`), await decompress(readFileSync(join(packed, name))));
    }
    // Last of all: a folder with it is complete.
    writeFileSync(`${file}.new`, config(folder));
    renameSync(`${file}.new`, file);
  }
  process.env.FONTCONFIG_FILE = file;
}
