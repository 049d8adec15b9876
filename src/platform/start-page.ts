/** Where a screen comes sooner, the splash would be but a flash: the page stays white until then. */
export const splashAfterMs = 500;

/** The host's start page as it is now; nothing when it can't be reached, or only on a network that stands still. */
export async function fetchStartPage(
  longestMs = 10_000,
  cache: RequestCache = 'no-store',
): Promise<string | undefined> {
  const signal = AbortSignal.timeout(longestMs);
  const reply = await fetch(location.pathname, { cache, signal }).catch(() => undefined);
  const page = reply?.ok ? await reply.text().catch(() => undefined) : undefined;
  // The network's own page, which asks to sign in there, is not the host's.
  return page?.includes('id="tavlo-host"') ? page : undefined;
}

/** Whether the host serves another build than the one that runs here, or another service. */
export function isOtherBuild(startPage: string): boolean {
  const entry = document.querySelector('head script[src]')?.getAttribute('src') ?? '';
  const settings = document.getElementById('tavlo-host')?.textContent ?? '';
  return !startPage.includes(`src="${entry}"`) || !startPage.includes(settings);
}

/**
 * The browser begins with the start page that it has kept, without asking the host. Where the host has something newer
 * by now, the app begins anew with that, or else the browser keeps it for the next start.
 */
export async function renewStartPage(beginAnew: () => Promise<void>): Promise<void> {
  const page = await fetchStartPage();
  if (!page) return;
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  if (visit?.transferSize === 0 && isOtherBuild(page)) await beginAnew();
  // Closing the app leads there, maybe without a network.
  await keep('closed.html', 'default');
  // Only when there is need, and the host has just answered: a fetch that breaks off takes with it what was kept.
  const kept = await fetchStartPage(undefined, 'force-cache');
  if (kept === page) return;
  await fetchStartPage(undefined, 'no-cache');
  await keepFilesOf(page);
}

/** The next start has them at hand too. What is there already is left alone. */
async function keepFilesOf(page: string): Promise<void> {
  const links = new DOMParser().parseFromString(page, 'text/html').querySelectorAll('link[crossorigin]');
  for (const link of links) {
    if (link.hasAttribute('disabled')) continue;
    await keep(link.getAttribute('href')!, 'force-cache');
  }
}

async function keep(address: string, cache: RequestCache): Promise<void> {
  const reply = await fetch(address, { cache }).catch(() => undefined);
  await reply?.arrayBuffer().catch(() => {});
}
