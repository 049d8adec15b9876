import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import { pipeline } from 'node:stream';
import { onTestFinished } from 'vitest';
import { listenAtPair } from './listener.ts';
import type { Host } from './start-host.ts';

/**
 * Stands between browsers and the host, as a gateway does that restarts: for each path in `lost`, one reply to a
 * change is there, and the browser's connection closes before it hears of it. The browser then sends its request
 * again by itself.
 */
export async function startGateway(host: Host) {
  const lost: string[] = [];
  const passTo = (port: number) => (request: IncomingMessage, response: ServerResponse) => {
    for (const half of [request, response]) half.on('error', () => {});
    const { method, url = '', headers } = request;
    const outgoing = http.request({ port, method, path: url, headers }, (reply) => {
      const at = method === 'GET' || method === 'OPTIONS' ? -1 : lost.findIndex((path) => url.endsWith(path));
      if (at >= 0) {
        lost.splice(at, 1);
        request.socket.destroy();
        return;
      }
      response.writeHead(reply.statusCode ?? 502, reply.headers);
      pipeline(reply, response, () => {});
    });
    outgoing.on('error', () => request.socket.destroy());
    response.on('close', () => outgoing.destroy());
    pipeline(request, outgoing, () => {});
  };
  const listener = await listenAtPair(
    { port: 0, address: '127.0.0.1' },
    passTo(host.port),
    passTo(host.port + 1),
  );
  onTestFinished(() => listener.close());
  return { address: `http://localhost:${listener.port}/client/`, lost };
}
