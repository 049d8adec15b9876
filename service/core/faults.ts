import type { IncomingMessage, ServerResponse } from 'node:http';

/** Makes the service misbehave the way networks and gateways do, for tests and for trying things out. */
export interface Fault {
  /** The fault affects requests whose path starts with this. */
  readonly path: string;
  readonly method?: string;
  /**
   * 'drop' breaks the connection, 'cut' breaks it in the middle of the body, and 'unanswered' after the
   * request was carried out; 'stall' never answers, 'gateway' answers with an HTML error page. 'unstored' is
   * for uploads: they are accepted, but their pictures are not processed. 'slow' is for purchases: processing
   * them takes `ms`.
   */
  readonly kind: 'drop' | 'cut' | 'unanswered' | 'stall' | 'gateway' | 'unstored' | 'slow';
  /** How long something slow takes, in milliseconds. */
  readonly ms?: number;
  /** How many bytes of the body arrive before a cut. */
  readonly after?: number;
  /** What a gateway answers; 502 unless given. */
  readonly status?: number;
  /** How many requests it affects; all, when not given. */
  times?: number;
}

/** The fault for this case, if any. Counts it as used once. */
function takeFault(faults: readonly Fault[], strikes: (fault: Fault) => boolean): Fault | undefined {
  const fault = faults.find((one) => one.times !== 0 && strikes(one));
  if (fault?.times) fault.times--;
  return fault;
}

/** Whether the pictures of an upload are not to be processed. */
export const failsToStore = (faults: readonly Fault[]): boolean =>
  takeFault(faults, ({ kind }) => kind === 'unstored') !== undefined;

/** How long the service is to take for a request to that path, in milliseconds. */
export const slownessOf = (faults: readonly Fault[], path: string): number =>
  takeFault(faults, (one) => one.kind === 'slow' && path.startsWith(one.path))?.ms ?? 0;

/** True when the fault has taken over the request: the service must not answer it. */
export function applyFault(faults: Fault[], request: IncomingMessage, response: ServerResponse): boolean {
  const fault = takeFault(
    faults,
    ({ kind, path, method = request.method }) =>
      kind !== 'unstored' &&
      kind !== 'slow' &&
      request.url?.startsWith(path) === true &&
      method === request.method,
  );
  if (!fault) return false;
  switch (fault.kind) {
    case 'drop':
      request.socket.destroy();
      return true;
    case 'cut':
      cutAfter(request, fault.after ?? 0);
      return false;
    case 'unanswered':
      Object.assign(response, { write: () => response.destroy(), end: () => response.destroy() });
      return false;
    case 'stall':
      request.pause();
      return true;
    case 'gateway':
      request.resume();
      response.writeHead(fault.status ?? 502, { 'content-type': 'text/html' }).end('<h1>Bad Gateway</h1>');
      return true;
    case 'unstored':
    case 'slow':
      return false;
  }
}

function cutAfter(request: IncomingMessage, bytes: number): void {
  const push = request.push.bind(request);
  let arrived = 0;
  request.push = (chunk: Buffer | null, ...rest) => {
    arrived += chunk?.length ?? 0;
    if (arrived > bytes) request.socket.destroy();
    return push(chunk, ...rest);
  };
}
