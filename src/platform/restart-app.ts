import { fetchStartPage } from './start-page.ts';

/** A network that stands still must not leave whoever asked for it waiting for good. */
const longestLookMs = 10_000;

/**
 * Loads the app anew, when it can be reached: after an update the running one no longer finds its own
 * files. Without a network it stays as it is, because the browser would put its error page in its place.
 */
export async function restartApp(): Promise<boolean> {
  if ((await fetchStartPage(AbortSignal.timeout(longestLookMs))) === undefined) return false;
  location.reload();
  return true;
}
