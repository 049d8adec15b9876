import { findProgram } from './find-program.mjs';

/** The browser that tests and measurements run in: CHROMIUM names one, else the first on PATH. */
export const findChromium = () =>
  process.env.CHROMIUM ||
  findProgram('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome');
