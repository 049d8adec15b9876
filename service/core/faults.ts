import type { IncomingMessage, ServerResponse } from 'node:http';

/** Makes the service misbehave the way networks and gateways do, for tests and for trying things out. */
export interface Fault {
  /** Counts for addresses whose path starts with this. */
  readonly path: string;
  readonly method?: string;
  /**
   * 'drop' breaks the connection, 'unanswered' does so once the request was carried out, 'stall' never
   * answers, 'gateway' answers an HTML error page.
   */
  readonly kind: 'drop' | 'unanswered' | 'stall' | 'gateway';
  /** How often it strikes; always, when not given. */
  times?: number;
}

/** True when the request was taken care of here. */
export function applyFault(faults: Fault[], request: IncomingMessage, response: ServerResponse): boolean {
  const fault = faults.find(
    (one) =>
      request.url?.startsWith(one.path) && (!one.method || one.method === request.method) && one.times !== 0,
  );
  if (!fault) return false;
  if (fault.times) fault.times--;
  switch (fault.kind) {
    case 'drop':
      request.socket.destroy();
      return true;
    case 'unanswered':
      Object.assign(response, { write: () => response.destroy(), end: () => response.destroy() });
      return false;
    case 'stall':
      request.pause();
      return true;
    case 'gateway':
      request.resume();
      response.writeHead(502, { 'content-type': 'text/html' }).end('<h1>502 Bad Gateway</h1>');
      return true;
  }
}
