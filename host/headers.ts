import type { IncomingHttpHeaders } from 'node:http';

/** The host and the app tell each other things in headers of this prefix; the service never sees or sets them. */
const hostHeaderPrefix = 'x-host-';

// They belong to one connection, not to the request.
const connectionHeaders =
  /^(:.*|connection|keep-alive|proxy-.*|te|trailer|transfer-encoding|upgrade|http2-settings|expect|host)$/;

// Browsers add these by themselves. The service expects requests of a phone's app, which have none of them.
const browserHeaders =
  /^(cookie|origin|referer|user-agent|sec-.*|accept-language|access-control-.*|dnt|priority|purpose|save-data|cache-control|pragma|upgrade-insecure-requests)$/;

// These are meant for the service's own origin, and would change how the browser treats the host's.
const originHeaders =
  /^(access-control-.*|alt-svc|clear-site-data|content-security-policy.*|cross-origin-.*|nel|origin-agent-cluster|report-to|reporting-endpoints|service-worker-allowed|set-cookie|strict-transport-security|www-authenticate|x-frame-options)$/;

// `PageMapping` translates these: the service expects its own addresses and cookies, not the host's.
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

/** The request headers that the app itself has set. */
export const appRequestHeaders = (headers: IncomingHttpHeaders) =>
  without(headers, connectionHeaders, browserHeaders);

/** The reply headers that the app or a page may read. */
export const passedReplyHeaders = (headers: IncomingHttpHeaders) =>
  without(headers, connectionHeaders, originHeaders);

/** For the service's web pages: the browser's own headers too, except those that `PageMapping` translates. */
export const pageRequestHeaders = (headers: IncomingHttpHeaders) =>
  without(headers, connectionHeaders, addressHeaders);
