import { fetchStartPage, hasNewBuild } from './start-page.ts';

/**
 * Reloads the app, because after an update the running one no longer finds its own files. Without a network it does
 * nothing: the browser would show its error page in place of the app.
 */
export async function restartApp(): Promise<boolean> {
  if ((await fetchStartPage()) === undefined) return false;
  location.reload();
  return true;
}

/** An app that misses a file so soon after a reload would miss it after the next one too. */
const justReloadedMs = 60_000;

/** Whether the browser would ask before the page is left, as an upload would break off. */
const isLeavingAsked = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));

/**
 * For a file of the app that doesn't load: whether the host has another build by now. If so, the app starts anew with
 * it, unless something would be lost, or it has just done so.
 */
export async function followUpdate(hasUnsavedWork: () => boolean): Promise<boolean> {
  if (!(await hasNewBuild())) return false;
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  const hasJustReloaded = visit?.type === 'reload' && performance.now() < justReloadedMs;
  if (!hasJustReloaded && !hasUnsavedWork() && !isLeavingAsked()) {
    location.reload();
    // Never resolves: the reload ends this page.
    await new Promise(() => {});
  }
  return true;
}
