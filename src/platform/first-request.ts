/** The `localStorage` key of the request that the last start sent first. */
export const firstRequestKey = 'tavlo_first_request';

declare global {
  /** Every start sends the same request first. The start page sends it already while the app's code is loading. */
  var askedAhead:
    | {
        /** As `writeDown` stored it at the last start. */
        readonly request: string;
        readonly reply: Promise<Response>;
        readonly abort: AbortController;
      }
    | undefined;
}

let isFirst = true;

/** The app's first request takes the start page's reply, if that has sent the same request. */
export function fetchOrTakeReply(request: Request): Promise<Response> {
  if (!isFirst) return fetch(request);
  isFirst = false;
  const written = writeDown(request);
  if (globalThis.askedAhead?.request === written) {
    const { reply, abort } = globalThis.askedAhead;
    request.signal.addEventListener('abort', () => abort.abort());
    // The phone may have had no network yet, as when it wakes.
    return reply.catch(() => fetch(request));
  }
  globalThis.askedAhead?.abort.abort();
  try {
    localStorage.setItem(firstRequestKey, written);
  } catch {
    // Then the next start sends its first request only once its code has loaded.
  }
  return fetch(request);
}

/** Empty for anything but public requests: `localStorage` is not encrypted. */
function writeDown({ method, url, headers, credentials, cache, redirect, referrerPolicy }: Request): string {
  if (method !== 'GET' || headers.has('authorization')) return '';
  const options = { headers: Object.fromEntries(headers), credentials, cache, redirect, referrerPolicy };
  return JSON.stringify({ url, options });
}
