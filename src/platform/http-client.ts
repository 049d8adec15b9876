/** What went wrong on the way to a server, as far as the phone can tell it apart. */
export type TransportFaultKind = 'timeout' | 'tls' | 'lookup' | 'socket' | 'aborted' | 'client';

export class TransportFault extends Error {
  override name = 'TransportFault';
  readonly kind: TransportFaultKind;
  constructor(kind: TransportFaultKind, message: string = kind) {
    super(message);
    this.kind = kind;
  }
}

export interface HttpRequest {
  readonly method: string;
  /** The server's own address, not the host's. */
  readonly url: URL;
  readonly headers: Readonly<Record<string, string>>;
  readonly body?: Uint8Array<ArrayBuffer> | Blob;
  /** Aborting rejects with exactly the reason given to the signal. */
  readonly signal?: AbortSignal;
  /** Bytes of the body that the server's socket has taken so far; only for uploads. */
  readonly onBytesTaken?: (taken: number) => void;
  /** `false`: a redirect is not followed, but returned as the reply. */
  readonly followsRedirects?: boolean;
  /** It is sent although the page closes meanwhile; for bodies of a few kB. */
  readonly keepalive?: boolean;
}

/** A reply whose head has arrived; the body is read on its own, so that each has its own time-out. */
export interface HttpReply {
  readonly status: number;
  header(name: string): string | undefined;
  /** With `onPiece` the body is handed over piece by piece and not kept: the result is empty. */
  readBody(
    onPiece?: (piece: Uint8Array<ArrayBuffer>) => void | Promise<void>,
  ): Promise<Uint8Array<ArrayBuffer>>;
  /** The body as a file: the browser collects it without keeping the page's thread busy. */
  readBlob(): Promise<Blob>;
}

/** Sends requests without cookies and without a cache. Failures arrive as TransportFault. */
export interface HttpClient {
  /** What stands in "User-Agent" before the app adds its own token. */
  readonly defaultUserAgent: string;
  send(request: HttpRequest): Promise<HttpReply>;
}
