import { fetchStartPage } from './start-page.ts';

/**
 * Loads the app anew, when it can be reached: after an update the running one no longer finds its own
 * files. Without a network it stays as it is, because the browser would put its error page in its place.
 */
export async function restartApp(): Promise<boolean> {
  if ((await fetchStartPage()) === undefined) return false;
  location.reload();
  return true;
}
