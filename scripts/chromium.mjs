import { findProgram } from './find-program.mjs';

/**
 * Chromium without the windows of a desktop: their own pages take a test more time than the app does. Only Debian
 * has it as a package.
 */
export const bareChromium = 'chromium-headless-shell';

/** The browser that tests and measurements run in: CHROMIUM names one, else the first on PATH. */
export const findChromium = () => process.env.CHROMIUM || findProgram(bareChromium) || findWholeChromium();

/** One that also looks for forms to fill in, as those of phones do. */
export const findWholeChromium = () =>
  process.env.CHROMIUM ||
  findProgram('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome');
