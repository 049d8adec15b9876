import type { IncomingHttpHeaders } from 'node:http';

/** The host and the app tell each other things in headers of this prefix; the service never sees or sets them. */
const hostHeaderPrefix = 'x-host-';

// They belong to one connection, not to the request.
const connectionHeaders =
  /^(:.*|connection|keep-alive|proxy-.*|te|trailer|transfer-encoding|upgrade|http2-settings|expect|host)$/;

// What a browser adds by itself, and a phone's app does not send.
const browserHeaders =
  /^(cookie|origin|referer|user-agent|sec-.*|accept-language|access-control-.*|dnt|priority|purpose|save-data|cache-control|pragma|upgrade-insecure-requests)$/;

// They speak of the service's own origin, and would change how the browser treats the host's.
const originHeaders =
  /^(access-control-.*|alt-svc|clear-site-data|content-security-policy.*|cross-origin-.*|nel|origin-agent-cluster|report-to|reporting-endpoints|service-worker-allowed|set-cookie|strict-transport-security|www-authenticate|x-frame-options)$/;

// They are mapped, not passed: to the service its pages seem to lie at its own address.
const addressHeaders = /^(cookie|origin|referer)$/;

export type PlainHeaders = Record<string, string>;

function without(headers: IncomingHttpHeaders, ...dropped: readonly RegExp[]): PlainHeaders {
  const kept: PlainHeaders = {};
  for (const [name, value] of Object.entries(headers)) {
    if (value === undefined || name.startsWith(hostHeaderPrefix)) continue;
    if (!dropped.some((pattern) => pattern.test(name))) kept[name] = String(value);
  }
  return kept;
}

/** What the app itself has put into a request. */
export const appRequestHeaders = (headers: IncomingHttpHeaders) =>
  without(headers, connectionHeaders, browserHeaders);

/** What the app or a page may read of a reply. */
export const passedReplyHeaders = (headers: IncomingHttpHeaders) =>
  without(headers, connectionHeaders, originHeaders);

/** What a browser sends for a web page, and what it adds for the page's parts. */
export const pageRequestHeaders = (headers: IncomingHttpHeaders) =>
  without(headers, connectionHeaders, addressHeaders);
