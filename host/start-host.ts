import type { IncomingMessage, ServerResponse } from 'node:http';
import { serviceAddress } from '../service/core/address.ts';
import type { ClientSource } from './client-files.ts';
import { type Certificate, listenAtPair, loseConnection } from './listener.ts';
import { type LocalService, openLocalService } from './local-service.ts';
import { createRoutes } from './routes.ts';
import { ServiceOrigins } from './service-origins.ts';
import { Upstream } from './upstream.ts';

export interface HostOptions {
  /** The app's port. The next one serves the service's web pages. 0 takes two free ones. */
  readonly port: number;
  /** The address to listen on. By default only this machine reaches the host. */
  readonly address?: string;
  /** The folder of the built app, or another source of its files. */
  readonly clientFolder: string | ClientSource;
  /** The service's www address, or its stand-in, which the host closes with itself. */
  readonly service: string | LocalService;
  readonly tls?: Certificate | undefined;
  /** A further authority that the service's certificates may come from. */
  readonly ca?: string;
  /** Tells the app that an automated test drives it. */
  readonly testRun?: boolean;
  /** The longest wait for a connection to the service. */
  readonly connectMs?: number;
}

export interface Host {
  readonly port: number;
  /** The app's start address. */
  readonly address: string;
  close(): Promise<void>;
}

export async function startHost(options: HostOptions): Promise<Host> {
  const { port, address = '127.0.0.1', service, tls } = options;
  const local = typeof service === 'string' ? undefined : await openLocalService(service);
  const origins = new ServiceOrigins(readServiceAddress(service), local?.port);
  const upstream = new Upstream(options);
  const routes = createRoutes(options, origins, upstream);
  const closeParts = async () => {
    upstream.close();
    await local?.close();
  };
  const guarded = (handle: typeof routes.app) => (request: IncomingMessage, response: ServerResponse) => {
    // A browser that disconnects early causes errors here: without a listener they would end the host.
    for (const half of [request, response]) half.on('error', () => {});
    handle(request, response).catch((error: unknown) => {
      console.error(`${request.method} ${withoutKeys(request.url)} failed:`, error);
      loseConnection(request, response);
    });
  };
  const place = { port, address, tls };
  const listener = await listenAtPair(place, guarded(routes.app), guarded(routes.pages)).catch(
    async (error: unknown) => {
      await closeParts();
      throw error;
    },
  );
  return {
    port: listener.port,
    address: `${tls ? 'https' : 'http'}://${nameOf(address)}:${listener.port}/client/`,
    close: async () => {
      await listener.close();
      await closeParts();
    },
  };
}

/** For the log: a query may hold a sign-in code, and a path the key to something that was shared. */
const withoutKeys = (path = '') => path.split('?')[0]?.replace(/[\w-]{32,}/g, '…');

/**
 * Browsers reach a host on the loopback address, or on all addresses, as localhost: they trust that name
 * without https.
 */
const nameOf = (address: string) =>
  /^(127\.0\.0\.1|0\.0\.0\.0|::1?)$/.test(address) ? 'localhost' : address;

function readServiceAddress(service: string | LocalService): URL {
  if (typeof service !== 'string') return new URL(serviceAddress);
  const url = URL.parse(service);
  if (url?.protocol !== 'https:') throw new Error(`"${service}" is no https address of the service.`);
  return new URL(url.origin);
}
