/** The host's start page as it is now; nothing when it can't be reached. */
export async function fetchStartPage(signal?: AbortSignal): Promise<string | undefined> {
  // Without the cookies it comes at once: only the app's own start needs the service's answer in it.
  const options = { cache: 'no-store', credentials: 'omit', signal } as const;
  const reply = await fetch(location.pathname, options).catch(() => undefined);
  return reply?.ok ? reply.text().catch(() => undefined) : undefined;
}

/** The script with which a start page begins: its name changes with each build. */
const entryOf = (page: Document) =>
  page.querySelector('head script[type="module"][src]')?.getAttribute('src') ?? undefined;

/** Whether the host serves another build than the one that runs here. */
export function isOtherBuild(startPage: string, running: Document = document): boolean {
  const entry = entryOf(new DOMParser().parseFromString(startPage, 'text/html'));
  return entry !== undefined && entry !== entryOf(running);
}
