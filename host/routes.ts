import type { IncomingMessage, ServerResponse } from 'node:http';
import { ClientFiles } from './client-files.ts';
import { admitApp } from './cross-origin.ts';
import { isApiName, KnownNames, relayAddress } from './known-names.ts';
import { addressOf } from './listener.ts';
import { openPagePath } from './page-mapping.ts';
import { relay } from './relay.ts';
import type { ServiceOrigins } from './service-origins.ts';
import type { HostOptions } from './start-host.ts';
import { withHostSettings } from './start-page.ts';
import { UploadCounts } from './upload-counts.ts';
import type { Upstream } from './upstream.ts';
import { WebPages } from './web-pages.ts';

type Routes = (request: IncomingMessage, response: ServerResponse) => Promise<void>;

/** The host's own paths lie under /client/; every other one is the service's. */
export function createRoutes(options: HostOptions, origins: ServiceOrigins, upstream: Upstream): Routes {
  const { clientFolder, testRun } = options;
  const files = typeof clientFolder === 'string' ? new ClientFiles(clientFolder) : clientFolder;
  const names = new KnownNames(options.tls?.cert);
  const uploads = new UploadCounts();
  const pages = new WebPages(origins, upstream);

  return async (request, response) => {
    const here = addressOf(request);
    const [path = '/'] = (request.url ?? '/').split('?');
    if (!here || !names.has(here.hostname)) return refuse(response, 421, 'Unknown host name');
    const [, area, rest = ''] = /^\/client\/(relay|uploads)\/(.*)$/s.exec(request.url ?? '') ?? [];
    if (area) {
      if (!admitApp(here, request, response)) return;
      if (area === 'uploads') uploads.watch(rest, response);
      else await relay({ origins, upstream, uploads }, rest, request, response);
    } else if (isApiName(here.hostname)) {
      refuse(response, 404, 'Not found');
    } else if (path === openPagePath) {
      pages.open(here, request, response);
    } else if (path === '/client/web/clear-cookies' && request.method === 'POST') {
      if (admitApp(here, request, response)) pages.clearCookies(here, request, response);
    } else if (path.startsWith('/client/')) {
      const settings = { service: origins.primary.origin, relay: relayAddress(here), testRun };
      const finish = (html: string) => withHostSettings(html, settings);
      await files.serve(path.slice('/client/'.length), request, response, finish);
    } else if (path === '/client' || (path === '/' && request.headers['sec-fetch-dest'] === 'document')) {
      // Who types the bare address wants the app; the service's own first page shows in its frame alone.
      response.writeHead(302, { location: '/client/' }).end();
    } else {
      await pages.serve(here, request, response);
    }
  };
}

function refuse(response: ServerResponse, status: number, text: string): void {
  response.writeHead(status, { 'content-type': 'text/plain', 'cache-control': 'no-store' }).end(text);
}
