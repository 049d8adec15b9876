/**
 * The host's start page as it is now; nothing when it can't be reached. The one that the browser has kept stays as it
 * is: it would be gone if the fetch broke off.
 */
export async function fetchStartPage(signal?: AbortSignal): Promise<string | undefined> {
  const reply = await fetch(location.pathname, { cache: 'no-store', signal }).catch(() => undefined);
  const page = reply?.ok ? await reply.text().catch(() => undefined) : undefined;
  // The network's own page, which asks to sign in there, is not the host's.
  return page?.includes('id="tavlo-host"') ? page : undefined;
}

/** Whether the host serves another build than the one that runs here, or another service. */
export function isOtherBuild(startPage: string): boolean {
  const entry = document.querySelector('head script[type="module"]')?.getAttribute('src') ?? '';
  const settings = document.getElementById('tavlo-host')?.textContent ?? '';
  return !startPage.includes(`src="${entry}"`) || !startPage.includes(settings);
}

const longestLookMs = 10_000;

/**
 * The browser begins with the start page that it has kept, without asking the host. Each start fetches the page for
 * the next one. Where the host has something newer by now, the app begins anew with that, as long as it may.
 */
export async function renewStartPage(mayRestart: () => boolean): Promise<void> {
  const page = await fetchStartPage(AbortSignal.timeout(longestLookMs));
  if (!page) return;
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  if (isOtherBuild(page) && mayRestart() && visit?.transferSize === 0) location.reload();
  // The host can be reached, so this one hardly breaks off, not even with the app.
  else await fetch(location.pathname, { cache: 'no-cache', keepalive: true }).catch(() => {});
}
