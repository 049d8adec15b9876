/**
 * The host's start page as it is now; nothing when it can't be reached, or only on a network that stands still. The
 * browser keeps it for the next start.
 */
export async function fetchStartPage(longestMs = 10_000): Promise<string | undefined> {
  const signal = AbortSignal.timeout(longestMs);
  const reply = await fetch(location.pathname, { cache: 'no-cache', signal }).catch(() => undefined);
  return reply?.ok ? reply.text().catch(() => undefined) : undefined;
}

/** Whether the host serves another build than the one that runs here, or another service. */
export function isOtherBuild(startPage: string): boolean {
  // The network's own page, which asks to sign in there, is no build at all.
  if (!startPage.includes('id="tavlo-host"')) return false;
  const entry = document.querySelector('head script[type="module"]')?.getAttribute('src') ?? '';
  const settings = document.getElementById('tavlo-host')?.textContent ?? '';
  return !startPage.includes(`src="${entry}"`) || !startPage.includes(settings);
}

/**
 * The browser begins with the start page that it has kept, without asking the host. Each start fetches the page for
 * the next one. True where the host has something newer by now than what the browser began with.
 */
export async function renewStartPage(): Promise<boolean> {
  const page = await fetchStartPage();
  const [visit] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  return page !== undefined && isOtherBuild(page) && visit?.transferSize === 0;
}
