/** Before that the page stays white: if a screen comes sooner, the splash would only flash up. */
export const splashAfterMs = 500;

/** The host's start page as it is now; `undefined` when the host does not answer in time. */
export async function fetchStartPage(
  longestMs = 10_000,
  cache: RequestCache = 'no-store',
): Promise<string | undefined> {
  const signal = AbortSignal.timeout(longestMs);
  const reply = await fetch(location.pathname, { cache, signal }).catch(() => undefined);
  const page = reply?.ok ? await reply.text().catch(() => undefined) : undefined;
  // A public Wi-Fi may answer with its own sign-in page.
  return page?.includes('id="tavlo-host"') ? page : undefined;
}

/** An answer that takes longer would come after the browser has forgotten the tap that asked for it. */
const longestLookMs = 4000;

/** Whether the host has another build than the running one; `undefined` when it doesn't answer. */
export async function hasNewBuild(): Promise<boolean | undefined> {
  const page = await fetchStartPage(longestLookMs);
  return page === undefined ? undefined : isOtherBuild(page);
}

/** Whether the host serves another build than the one that runs here, or another service. */
function isOtherBuild(startPage: string): boolean {
  const entry = document.querySelector('head script[src]')?.getAttribute('src') ?? '';
  const settings = document.getElementById('tavlo-host')?.textContent ?? '';
  return !startPage.includes(`src="${entry}"`) || !startPage.includes(settings);
}

/**
 * The browser starts the app with the start page in its cache, without asking the host. If the host has another build
 * by now, `beginAnew` starts the app with that. The new start page is cached for the next start.
 */
export async function renewStartPage(beginAnew: () => Promise<void>): Promise<void> {
  const page = await fetchStartPage();
  if (!page) return;
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  if (visit?.transferSize === 0 && isOtherBuild(page)) await beginAnew();
  // Closing the app opens this page, maybe without a network.
  await keep('closed.html', 'default');
  // Only when the cached page is outdated: a fetch that breaks off deletes it from the cache.
  const kept = await fetchStartPage(undefined, 'force-cache');
  if (kept === page) return;
  await fetchStartPage(undefined, 'no-cache');
  await keepFilesOf(page);
}

/** Loads the page's files into the cache for the next start. Those that are there already are not loaded again. */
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
