/**
 * The service's web pages come from the port above the app's. To a browser that is the same site, so that
 * their cookies work in a frame of the app, and another origin, so that their scripts can't reach the app's
 * storage.
 */
export const pagesAddress = (app: URL) => neighbour(app, 1);

/** The address of the app, from that of its web pages. */
export const appAddress = (pages: URL) => neighbour(pages, -1);

function neighbour(url: URL, step: number): URL {
  const other = new URL(url.origin);
  other.port = String((Number(url.port) || (url.protocol === 'https:' ? 443 : 80)) + step);
  return other;
}
