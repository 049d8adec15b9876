import type { IncomingMessage, ServerResponse } from 'node:http';
import { serviceAddress } from '../service/core/address.ts';
import { type Listener, listen } from './listener.ts';

/** The service's stand-in on this machine, as service/ builds it. */
export interface LocalService {
  readonly handle: (request: IncomingMessage, response: ServerResponse) => void;
  close(): void | Promise<void>;
}

const { host } = new URL(serviceAddress);
const ownHosts = [host, host.replace('www.', '')];

/**
 * Runs the stand-in on a free local port, for the host alone: other requests don't name the service as their
 * host, and are refused.
 */
export async function openLocalService(service: LocalService): Promise<Listener> {
  const listener = await listen({ port: 0, address: '127.0.0.1' }, (request, response) => {
    if (ownHosts.includes(request.headers.host ?? '')) service.handle(request, response);
    else response.writeHead(421).end();
  });
  return {
    port: listener.port,
    close: async () => {
      await listener.close();
      await service.close();
    },
  };
}
