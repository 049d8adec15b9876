import { fetchStartPage } from './start-page.ts';

/**
 * Reloads the app, because after an update the running one no longer finds its own files. Without a network it does
 * nothing: the browser would show its error page in place of the app.
 */
export async function restartApp(): Promise<boolean> {
  if ((await fetchStartPage()) === undefined) return false;
  location.reload();
  return true;
}
