import type { Clock } from '../platform/dependencies.ts';
import { type HttpClient, type HttpRequest, TransportFault } from '../platform/http-client.ts';
import { ApiError, connectionFailed } from './api-error.ts';
import type { ServiceHosts } from './service-hosts.ts';

export interface TransportOptions {
  readonly httpClient: HttpClient;
  readonly hosts: ServiceHosts;
  readonly clock: Clock;
}

export interface OutgoingRequest extends HttpRequest {
  /** Uploads are never repeated on the other host. */
  readonly isUpload?: boolean;
  /** A body of that many bytes or more arrives as a file, and has time in proportion to its size. */
  readonly fileFrom?: number;
}

/** A reply that has arrived whole. */
export interface FullReply {
  readonly status: number;
  /** Empty when the body is a file. */
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly file?: Blob;
  header(name: string): string | undefined;
}

/** The user's message for a failed request, and its `cause` for reports to the service. */
function describeFault(fault: TransportFault): ApiError {
  const failure = (message: string, cause: string) => new ApiError(0, 'network', message, { cause });
  switch (fault.kind) {
    case 'timeout':
      return failure('连接超时，请检查网络后重试。', 'TimeoutException');
    case 'tls':
      return failure('无法建立安全连接，请检查网络后重试。', 'HandshakeException');
    case 'lookup':
    case 'socket':
      return connectionFailed({ cause: 'SocketException' });
    case 'aborted':
      return connectionFailed({ cause: 'RequestAborted' });
    case 'client':
      return connectionFailed({ cause: 'ClientException' });
  }
}

/** The request certainly did not reach the service, so any method may be sent again. */
const neverArrived = (fault: TransportFault) => fault.kind === 'tls' || fault.kind === 'lookup';

export function isGatewayFailure(status: number, contentType: string | undefined): boolean {
  const isGateway = [502, 503, 504].includes(status) || (status >= 520 && status <= 530);
  return isGateway && !(contentType ?? '').toLowerCase().includes('json');
}

const lateMs = 1000;
const graceMs = 2000;

/**
 * Calls back after that time; returns the undo. After the phone has frozen the app, timers fire before the replies that
 * arrived meanwhile are handled: a timer that fires late waits a moment longer for them.
 */
export function startTimeLimit(clock: Clock, ms: number, onEnd: () => void): () => void {
  const end = clock.elapsed() + ms;
  let timer = setTimeout(() => {
    if (clock.elapsed() - end > lateMs) timer = setTimeout(onEnd, graceMs);
    else onEnd();
  }, ms);
  return () => clearTimeout(timer);
}

/** Bytes a millisecond: on a slower connection, loading a large file is given up. */
const slowestLine = 50;

/** Waits for the head and then for the body, each at most that long. */
async function sendWithTimeout(
  { httpClient, clock }: TransportOptions,
  request: OutgoingRequest,
  timeoutMs: number,
): Promise<FullReply> {
  const waited = new AbortController();
  const signal = request.signal ? AbortSignal.any([request.signal, waited.signal]) : waited.signal;
  const within = async <T>(step: Promise<T>, ms = timeoutMs): Promise<T> => {
    const stop = startTimeLimit(clock, ms, () => waited.abort(new TransportFault('timeout')));
    try {
      return await step;
    } finally {
      stop();
    }
  };
  const reply = await within(httpClient.send({ ...request, signal }));
  const head = { status: reply.status, header: (name: string) => reply.header(name) };
  const size = Number(reply.header('content-length') ?? 0);
  if (size < (request.fileFrom ?? Number.POSITIVE_INFINITY)) {
    return { ...head, bytes: await within(reply.readBody()) };
  }
  const file = await within(reply.readBlob(), timeoutMs + size / slowestLine);
  return { ...head, bytes: new Uint8Array(), file };
}

/** Sends once; a transport fault arrives as an ApiError. */
async function sendOnce(
  options: TransportOptions,
  request: OutgoingRequest,
  timeoutMs: number,
): Promise<FullReply> {
  try {
    return await sendWithTimeout(options, request, timeoutMs);
  } catch (error) {
    throw error instanceof TransportFault ? describeFault(error) : error;
  }
}

/**
 * Sends a request and, when the www host fails in a way that makes it safe, sends it once more to the
 * bare domain. What the caller cancelled is neither a fault nor repeated.
 */
export async function sendWithHostFallback(
  options: TransportOptions,
  request: OutgoingRequest,
  timeoutMs: number,
): Promise<FullReply> {
  const { hosts } = options;
  if (!hosts.isOnPrimaryHost(request.url)) return sendOnce(options, request, timeoutMs);
  const repeat = () =>
    sendOnce(options, { ...request, url: hosts.preferFallbackHost(request.url) }, timeoutMs);
  const mayRepeat = !request.isUpload && (request.method === 'GET' || request.method === 'HEAD');

  let reply: FullReply;
  try {
    reply = await sendWithTimeout(options, request, timeoutMs);
  } catch (error) {
    if (!(error instanceof TransportFault)) throw error;
    if (!request.isUpload || neverArrived(error)) hosts.activateFallback();
    if (mayRepeat || (!request.isUpload && neverArrived(error))) return repeat();
    throw describeFault(error);
  }
  if (!isGatewayFailure(reply.status, reply.header('content-type'))) return reply;
  hosts.activateFallback();
  return mayRepeat ? repeat() : reply;
}
