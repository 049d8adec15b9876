import { HostAddresses } from './host-addresses.ts';
import type { HostSettings } from './host-settings.ts';
import {
  type HttpClient,
  type HttpReply,
  type HttpRequest,
  TransportFault,
  type TransportFaultKind,
} from './http-client.ts';

const largeBody = 256 * 1024;

/** Sends requests through the host, which can tell why a connection failed and how far an upload is. A page can't. */
export class HostHttpClient implements HttpClient {
  readonly defaultUserAgent: string;
  readonly #addresses: HostAddresses;
  readonly #fetch: (request: Request) => Promise<Response>;

  constructor(
    settings: Omit<HostSettings, 'pages'>,
    userAgent = navigator.userAgent,
    fetchReply = (request: Request) => fetch(request),
  ) {
    this.#addresses = new HostAddresses(settings);
    this.defaultUserAgent = userAgent;
    this.#fetch = fetchReply;
  }

  async send(request: HttpRequest): Promise<HttpReply> {
    const { signal, body } = request;
    signal?.throwIfAborted();
    const size = body instanceof Blob ? body.size : (body?.byteLength ?? 0);
    const id = /^(GET|HEAD)$/.test(request.method) ? undefined : randomId();
    const upload = request.onBytesTaken || size > largeBody ? id : undefined;
    // Outside the `try`: an invalid method or header is a bug of the caller, not a network failure.
    const outgoing = new Request(this.#addresses.relayed(request.url, upload), {
      method: request.method,
      headers: this.#headers(request, id),
      body,
      signal,
      keepalive: request.keepalive,
      credentials: 'omit',
      cache: 'no-store',
      redirect: 'error',
      referrerPolicy: 'no-referrer',
    });
    const answered = new AbortController();
    if (upload) void this.#watchUpload(upload, request.onBytesTaken, answered.signal);
    try {
      const reply = await this.#fetch(outgoing);
      const fault = reply.headers.get('x-host-fault');
      if (fault) throw new TransportFault(fault as TransportFaultKind, await reply.text());
      return new HostReply(reply, signal);
    } catch (error) {
      throw faultOf(error, signal);
    } finally {
      answered.abort();
    }
  }

  #headers(request: HttpRequest, id: string | undefined): Headers {
    const headers = new Headers(request.headers);
    // A page may not set its user agent: the host does.
    headers.set('x-host-user-agent', headers.get('user-agent') ?? this.defaultUserAgent);
    headers.delete('user-agent');
    // Browsers send a request again by themselves when its connection breaks off: by this the host knows it.
    if (id) headers.set('x-host-upload', id);
    if (request.followsRedirects === false) headers.set('x-host-redirect', 'manual');
    return headers;
  }

  /** Reads how far the upload is. The open connection also tells the host that the page still wants the upload. */
  async #watchUpload(
    id: string,
    onBytesTaken: ((taken: number) => void) | undefined,
    signal: AbortSignal,
  ): Promise<void> {
    try {
      const reply = await fetch(this.#addresses.uploadCount(id), { signal, credentials: 'omit' });
      const reader = reply.body?.pipeThrough(new TextDecoderStream()).getReader();
      let last = 0;
      let text = '';
      for (let piece = await reader?.read(); piece?.value !== undefined; piece = await reader?.read()) {
        const lines = (text + piece.value).split('\n');
        text = lines.pop() ?? '';
        const taken = Number(lines.at(-1) ?? last);
        if (taken > last && !signal.aborted) onBytesTaken?.(taken);
        last = taken;
      }
    } catch {
      // The count breaks off when the upload ends. Only the upload's own result matters.
    }
  }
}

class HostReply implements HttpReply {
  readonly status: number;
  readonly #reply: Response;
  readonly #signal: AbortSignal | undefined;

  constructor(reply: Response, signal: AbortSignal | undefined) {
    this.#reply = reply;
    this.#signal = signal;
    // Browsers react to some statuses by themselves: the host sends those in a header.
    this.status = Number(reply.headers.get('x-host-status') ?? reply.status);
  }

  header(name: string): string | undefined {
    return this.#reply.headers.get(name) ?? undefined;
  }

  async readBlob() {
    try {
      return await this.#reply.blob();
    } catch (error) {
      throw faultOf(error, this.#signal);
    }
  }

  async readBody(onPiece?: (piece: Uint8Array<ArrayBuffer>) => void | Promise<void>) {
    try {
      if (!onPiece) return new Uint8Array(await this.#reply.arrayBuffer());
    } catch (error) {
      throw faultOf(error, this.#signal);
    }
    const reader = this.#reply.body?.getReader();
    const next = () =>
      reader?.read().catch((error: unknown) => {
        throw faultOf(error, this.#signal);
      });
    try {
      for (let piece = await next(); piece?.value; piece = await next()) await onPiece(piece.value);
    } finally {
      void reader?.cancel().catch(() => {});
    }
    return new Uint8Array();
  }
}

function faultOf(error: unknown, signal: AbortSignal | undefined): unknown {
  if (signal?.aborted) return signal.reason;
  return error instanceof TransportFault ? error : new TransportFault('socket', String(error));
}

const randomId = () =>
  Array.from(crypto.getRandomValues(new Uint8Array(8)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  );

/** Short, because signing in waits for it. */
const longestClearingMs = 5000;

/** Removes every cookie of the service's web pages, also those that no script can see. */
export async function clearWebCookies(): Promise<void> {
  const reply = await fetch('/client/web/clear-cookies', {
    method: 'POST',
    credentials: 'same-origin',
    signal: AbortSignal.timeout(longestClearingMs),
  });
  if (!reply.ok) throw new Error(`The web pages' cookies were not cleared (${reply.status}).`);
}
