/** Under this name the phone keeps what the last start asked first. */
export const firstRequestKey = 'tavlo_first_request';

declare global {
  /** Each start asks the same first: the start page does so while the app's code is still on its way. */
  var askedAhead:
    | {
        /** As the last start wrote it down. */
        readonly request: string;
        readonly reply: Promise<Response>;
        readonly abort: AbortController;
      }
    | undefined;
}

let isFirst = true;

/** The first request has its reply from the start page, where that has asked for the same. */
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
    // The next start asks once its code has come.
  }
  return fetch(request);
}

/** Only what anybody may read: it lies there as it is. */
function writeDown({ method, url, headers, credentials, cache, redirect, referrerPolicy }: Request): string {
  if (method !== 'GET' || headers.has('authorization')) return '';
  const options = { headers: Object.fromEntries(headers), credentials, cache, redirect, referrerPolicy };
  return JSON.stringify({ url, options });
}
