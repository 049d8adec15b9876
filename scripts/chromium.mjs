import { findProgram } from './find-program.mjs';

/**
 * Chromium without its user interface, which takes more processor time in a test than the app does. Only
 * Debian has it as a package.
 */
export const bareChromium = 'chromium-headless-shell';

/** The browser that tests and measurements run in: CHROMIUM names one, else the first on PATH. */
export const findChromium = () => process.env.CHROMIUM || findProgram(bareChromium) || findWholeChromium();

/** Chromium with its user interface: like phones, it also fills in forms. */
export const findWholeChromium = () =>
  process.env.CHROMIUM ||
  findProgram('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome');
