/**
 * Loads the app anew, when it can be reached: after an update the running one no longer finds its own
 * files. Without a network it stays as it is, because the browser would put its error page in its place.
 */
export async function restartApp(): Promise<boolean> {
  const start = await fetch(location.pathname, { cache: 'no-store' }).catch(() => undefined);
  if (!start?.ok) return false;
  location.reload();
  return true;
}
