/*
 * Registers hooks that start Chromium and bundle one module in memory before a file's tests, and
 * close the browser afterwards. The returned object is filled only then, so callers must read its
 * fields inside their tests.
 */
import { fileURLToPath } from 'node:url';
import { type Browser, chromium } from 'playwright';
import { build } from 'vite';
import { afterAll, beforeAll } from 'vitest';
import { findChromium } from '../scripts/chromium.mjs';

/** A browser and one built module of src/platform/, for the tests of a file. */
export function buildForBrowser(module: string): { readonly browser: Browser; readonly code: string } {
  const used = { code: '' } as { browser: Browser; code: string };
  beforeAll(async () => {
    used.browser = await chromium.launch({ executablePath: findChromium() });
    const entry = fileURLToPath(new URL(`../src/platform/${module}`, import.meta.url));
    const lib = { entry, formats: ['es' as const] };
    const built = await build({ logLevel: 'silent', configFile: false, build: { lib, write: false } });
    // `build` returns one result or several, and only a finished bundle has `output`.
    const [first] = [built].flat();
    if (first && 'output' in first) used.code = first.output[0].code;
  });
  afterAll(() => used.browser.close());
  return used;
}
