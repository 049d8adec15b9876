/**
 * The service's web pages come from the port above the app's. To a browser that is the same site, so that
 * their cookies hold in a frame of the app, and another origin, so that no script in them reaches what the
 * app keeps.
 */
export const pagesAddress = (app: URL) => neighbour(app, 1);

/** The app that may show the pages of this address. */
export const appAddress = (pages: URL) => neighbour(pages, -1);

function neighbour(url: URL, step: number): URL {
  const other = new URL(url.origin);
  other.port = String((Number(url.port) || (url.protocol === 'https:' ? 443 : 80)) + step);
  return other;
}
