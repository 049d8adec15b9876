import type { IncomingHttpHeaders, IncomingMessage, OutgoingHttpHeaders, ServerResponse } from 'node:http';
import { pipeline, Readable } from 'node:stream';
import type { WebPageSettings } from '../src/platform/web-page-messages.ts';
import { Changes, untilClosed, type Way } from './changes.ts';
import { isForeignRequest, SentOn } from './cross-origin.ts';
import { filePage, isBareFile } from './file-page.ts';
import { cut, isReading, loseConnection, sendHead } from './listener.ts';
import { acceptedEncoding, packers, unpackers } from './packing.ts';
import { adaptPolicies, HeadInsertion, headScript } from './page-head.ts';
import { localPath, PageMapping, viewCookies } from './page-mapping.ts';
import type { ServiceOrigins } from './service-origins.ts';
import { readWhole, type Upstream, UpstreamFault } from './upstream.ts';

type PageHead = Pick<IncomingMessage, 'statusCode' | 'headers'>;
type PageReply = Readable & PageHead;

/** Serves the service's web pages to a frame of the app, under the same paths as at the service. */
export class WebPages {
  readonly #origins: ServiceOrigins;
  readonly #upstream: Upstream;
  readonly #sentOn = new SentOn();
  readonly #changes = new Changes<PageHead & { readonly body: Buffer }>();

  constructor(origins: ServiceOrigins, upstream: Upstream) {
    this.#origins = origins;
    this.#upstream = upstream;
  }

  /**
   * Redirects to a page, given by its address at the service. The browser's next pages then come from the
   * same host of the service.
   */
  open(here: URL, request: IncomingMessage, response: ServerResponse): void {
    const asked = new URL(request.url ?? '', here).searchParams;
    const url = URL.parse(asked.get('url') ?? '');
    const destination = url ? this.#origins.findUrl(url) : undefined;
    const isForeign = isForeignRequest(here, request, this.#sentOn);
    if (!url || !destination || !this.#origins.isOwn(destination) || isForeign) {
      response.writeHead(403, { 'content-type': 'text/plain' }).end('Not a page of the service');
      return;
    }
    this.#sentOn.add(localPath(url));
    response.writeHead(302, {
      location: localPath(url),
      'set-cookie': viewCookies(here, destination, asked.get('agent')),
      'cache-control': 'no-store',
    });
    response.end();
  }

  clearCookies(here: URL, request: IncomingMessage, response: ServerResponse): void {
    const cookies = new PageMapping(here, this.#origins, request.headers).clearingCookies();
    response.writeHead(204, { 'set-cookie': cookies, 'cache-control': 'no-store' }).end();
  }

  async serve(here: URL, request: IncomingMessage, response: ServerResponse): Promise<void> {
    // The site's own service worker would answer with pages that lack the host's script.
    if (request.headers['service-worker']) {
      response.writeHead(404).end();
      return;
    }
    // GET requests can change something too: one with a sign-in code signs the browser in to the account of
    // that code.
    if (isForeignRequest(here, request, this.#sentOn)) {
      response.writeHead(403).end();
      return;
    }
    const { method = 'GET', url: path = '/' } = request;
    const view = new PageMapping(here, this.#origins, request.headers);
    const isPage = isPageRequest(request.headers);
    const headers = view.requestHeaders(request.headers);
    if (isPage) headers['accept-encoding'] = 'gzip, br';
    const body = isReading(request) ? undefined : request;
    const asked = { method, path, headers, body, destination: view.destination };
    const send = (way: Way) => this.#upstream.send({ ...asked, ...way });
    try {
      const id = body && view.sendingId(request.headers);
      const reply = await (id ? this.#sendOnce(id, request, response, send) : send(untilClosed(response)));
      this.#passOn(view, request, reply, response);
    } catch (error) {
      if (!(error instanceof UpstreamFault)) throw error;
      // The app then tries the service's other host, or reports the lost connection.
      loseConnection(request, response);
    }
  }

  async #sendOnce(
    id: string,
    request: IncomingMessage,
    response: ServerResponse,
    send: (way: Way) => Promise<IncomingMessage>,
  ): Promise<PageReply> {
    const { body, ...head } = await this.#changes.reply(id, request, response, async (way) => {
      const reply = await send(way);
      const { statusCode, headers } = reply;
      return { statusCode, headers, body: await readWhole(reply) };
    });
    return Object.assign(Readable.from([body]), head);
  }

  #passOn(view: PageMapping, request: IncomingMessage, reply: PageReply, response: ServerResponse): void {
    const isPage = isPageRequest(request.headers);
    const headers = view.replyHeaders(reply.headers);
    const { location } = reply.headers;
    if (location !== undefined) {
      const { address, leaves } = view.redirect(location, request.url ?? '/');
      if (isPage && leaves) {
        reply.resume();
        this.#leave(view, address, headers, response);
        return;
      }
      headers.location = address;
      this.#sentOn.add(address);
      // From its cache, the browser would follow this redirect without a new entry in `#sentOn`, and would be
      // refused.
      headers['cache-control'] = 'no-store';
      // A stricter policy would remove the referer, by which the next request shows that it comes from the
      // app.
      delete headers['referrer-policy'];
    }
    const finish = (error: unknown) => {
      if (error) cut(response);
    };
    const kind = isPage ? documentKind(request, reply) : undefined;
    const unpack = unpackers[reply.headers['content-encoding'] ?? ''];
    if (!kind || !unpack) {
      // The service's own policy isn't passed on. Without one, scripts in a file such as an SVG picture would
      // run.
      if (isPage) headers['content-security-policy'] = "script-src 'none'";
      sendHead(response, statusFor(request, reply), headers);
      pipeline(reply, response, finish);
      return;
    }
    const script = headScript(this.#settings(view, statusFor(request, reply)));
    const element = `<script>${script}</script>`;
    const { 'content-type': type = 'text/html' } = reply.headers;
    const encoding = acceptedEncoding(request.headers['accept-encoding']);
    for (const name of ['content-length', 'content-encoding', 'etag', 'last-modified']) delete headers[name];
    headers['content-type'] = kind === 'page' ? type : 'text/html';
    headers['content-security-policy'] = this.#policies(view, kind === 'page' ? reply.headers : {}, script);
    if (encoding !== 'identity') headers['content-encoding'] = encoding;
    sendHead(response, statusFor(request, reply), headers);
    const withScript = kind === 'page' ? new HeadInsertion(element) : filePage(element, type);
    pipeline(reply, unpack(), withScript, packers[encoding](), response, finish);
  }

  /**
   * Answers a redirect out of the service with an empty page, whose script asks the app to open the address
   * elsewhere.
   */
  #leave(view: PageMapping, location: string, headers: OutgoingHttpHeaders, response: ServerResponse): void {
    const script = headScript({ ...this.#settings(view, 200), leadsTo: location });
    const { 'set-cookie': cookies = [] } = headers;
    response.writeHead(200, {
      'content-type': 'text/html',
      'cache-control': 'no-store',
      'set-cookie': cookies,
    });
    response.end(`<!doctype html><script>${script}</script>`);
  }

  #settings(view: PageMapping, status: number): WebPageSettings {
    return {
      origin: view.destination.origin,
      ownOrigins: this.#origins.own.map(({ origin }) => origin),
      userAgent: view.userAgent,
      cookiePrefix: view.cookiePrefix,
      formCookie: view.formCookie,
      app: view.app,
      status,
    };
  }

  /** Only the app may frame the pages, whatever the service says of frames. */
  #policies(view: PageMapping, headers: IncomingHttpHeaders, script: string): string {
    const policies = headers['content-security-policy'];
    const own = this.#origins.own.map(({ origin }) => origin);
    const framing = `frame-ancestors 'self' ${view.app}`;
    return policies ? `${framing}, ${adaptPolicies(String(policies), script, own)}` : framing;
  }
}

/**
 * After a status of 408 or 421 browsers send a form again by themselves, even a payment: 400 prevents that.
 */
const statusFor = (request: IncomingMessage, { statusCode = 502 }: PageHead): number =>
  !isReading(request) && (statusCode === 408 || statusCode === 421) ? 400 : statusCode;

/**
 * Browsers name the purpose of a request in `sec-fetch-dest`, but not over plain http from another machine.
 */
function isPageRequest(headers: IncomingHttpHeaders): boolean {
  const purpose = headers['sec-fetch-dest'];
  return purpose ? /^(document|i?frame)$/.test(String(purpose)) : /^text\/html/.test(headers.accept ?? '');
}

/**
 * Whether the browser will show the reply as a page, or as a bare file; `undefined` when it shows neither.
 */
function documentKind({ headers }: IncomingMessage, reply: PageHead): 'page' | 'file' | undefined {
  if (/^(204|205|3..)$/.test(String(reply.statusCode))) return undefined;
  // A reply without a type may be a page too. The service refuses with empty ones: the script in them tells
  // the app the status.
  if (/^(text\/html|$)/i.test(reply.headers['content-type'] ?? '')) return 'page';
  return headers['sec-fetch-dest'] === 'iframe' && isBareFile(reply.headers) ? 'file' : undefined;
}
