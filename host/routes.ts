/*
 * Leads each request to the part of the host that answers it. Both ports first check the name
 * under which they were called; then the app's port chooses by path, and the other hands over to
 * the web pages. All routes share the objects made in one call of createRoutes: uploads that the
 * relay counts through `changes` can be watched only because both use the same UploadCounts.
 */
import type { IncomingMessage, ServerResponse } from 'node:http';
import { Changes } from './changes.ts';
import { ClientFiles } from './client-files.ts';
import { Complaints } from './complaints.ts';
import { admitApp } from './cross-origin.ts';
import { isApiName, KnownNames, relayAddress } from './known-names.ts';
import { addressOf } from './listener.ts';
import { OriginFinder } from './origin-finder.ts';
import { openPagePath } from './page-mapping.ts';
import { pagesAddress } from './pages-address.ts';
import { relay, type WholeReply } from './relay.ts';
import type { ServiceOrigins } from './service-origins.ts';
import type { HostOptions } from './start-host.ts';
import { withHostSettings } from './start-page.ts';
import { UploadCounts } from './upload-counts.ts';
import type { Upstream } from './upstream.ts';
import { WebPages } from './web-pages.ts';

/**
 * A Route gets the address already read and its name checked; a Handler starts from the bare
 * request.
 */
type Route = (here: URL, request: IncomingMessage, response: ServerResponse) => void | Promise<void>;
type Handler = (request: IncomingMessage, response: ServerResponse) => Promise<void>;

/** What the host answers at its two ports: the app with all that is its own, and the service's web pages. */
export function createRoutes(
  options: HostOptions,
  origins: ServiceOrigins,
  upstream: Upstream,
): { readonly app: Handler; readonly pages: Handler } {
  const { clientFolder, testRun } = options;
  const files = typeof clientFolder === 'string' ? new ClientFiles(clientFolder) : clientFolder;
  const names = new KnownNames(options.tls?.cert);
  const uploads = new UploadCounts();
  const changes = new Changes<WholeReply>(uploads);
  const finder = new OriginFinder(origins, upstream);
  const complaints = new Complaints();
  const pages = new WebPages(origins, upstream);

  const underKnownNames =
    (route: Route): Handler =>
    async (request, response) => {
      const here = addressOf(request);
      // Keeps the app and the service's pages in one process of the browser. Only then do their messages
      // arrive before the events that follow them, and can a page stop the loading of the next one.
      response.setHeader('origin-agent-cluster', '?0');
      // Checked before any route runs. A request whose address can't be read is refused in the
      // same way as one for an unknown name.
      if (here && names.has(here.hostname)) {
        await route(here, request, response);
        return;
      }
      const name = here?.hostname ?? 'an unreadable name';
      complaints.tell(
        'name',
        `Refused a request for ${name}: no certificate in TAVLO_CERTIFICATE has this name.`,
      );
      refuse(response, 421, 'Unknown host name');
    };

  const showApp: Route = async (here, request, response) => {
    const [path = '/'] = (request.url ?? '/').split('?');
    const [, area, rest = ''] = /^\/client\/(relay|uploads)\/(.*)$/s.exec(request.url ?? '') ?? [];
    // Comes before the test for an API name, so these two areas work under such a name while all
    // else there gets 404.
    if (area) {
      if (!admitApp(here, request, response)) return;
      if (area === 'uploads') uploads.watch(rest, response);
      else await relay({ origins, finder, upstream, changes }, rest, request, response);
    } else if (isApiName(here.hostname)) {
      refuse(response, 404, 'Not found');
    } else if (path === '/client/web/clear-cookies' && request.method === 'POST') {
      // Has to stand before the files, whose prefix this path shares; with another method than
      // POST it is looked up there.
      if (admitApp(here, request, response)) pages.clearCookies(pagesAddress(here), request, response);
    } else if (path.startsWith('/client/')) {
      const settings = {
        service: origins.primary.origin,
        relay: relayAddress(here, request.headers['user-agent']),
        pages: pagesAddress(here).origin,
        testRun,
      };
      const finish = (html: string) => withHostSettings(html, settings);
      await files.serve(path.slice('/client/'.length), request, response, finish);
    } else if (path === '/client' || path === '/') {
      // Only paths below "/client/", with the slash, reach the files.
      response.writeHead(302, { location: '/client/' }).end();
    } else {
      refuse(response, 404, 'Not found');
    }
  };

  const showPage: Route = async (here, request, response) => {
    if (isApiName(here.hostname)) refuse(response, 404, 'Not found');
    else if (request.url?.startsWith(`${openPagePath}?`)) pages.open(here, request, response);
    else await pages.serve(here, request, response);
  };

  return { app: underKnownNames(showApp), pages: underKnownNames(showPage) };
}

function refuse(response: ServerResponse, status: number, text: string): void {
  // Not to be stored, or a browser could repeat the refusal after its cause is gone.
  response.writeHead(status, { 'content-type': 'text/plain', 'cache-control': 'no-store' }).end(text);
}
