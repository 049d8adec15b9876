import { pipeline } from 'node:stream/promises';
import { appendAppUserAgent, appVersion } from '../src/net/app-version.ts';
import { readNamedOrigins } from './named-origins.ts';
import { authorityOf, type Destination, type ServiceOrigins } from './service-origins.ts';
import { type Upstream, UpstreamFault } from './upstream.ts';

const path = `/api/app/v1/bootstrap?platform=android&version=${appVersion}`;
const longestMs = 20_000;
const askAgainMs = 60_000;

/**
 * After a restart the host knows only the service's own hosts, while open apps still request pictures from
 * others. So it asks the service for its origins, as each app does when it starts.
 */
export class OriginFinder {
  readonly #origins: ServiceOrigins;
  readonly #upstream: Upstream;
  #asking: Promise<void> | undefined;
  #toldAt = Number.NEGATIVE_INFINITY;

  constructor(origins: ServiceOrigins, upstream: Upstream) {
    this.#origins = origins;
    this.#upstream = upstream;
  }

  async find(authority: string): Promise<Destination | undefined> {
    const known = this.#origins.find(authority);
    // At most one request to the service a minute, even if somebody asks for many invented names.
    if (known || performance.now() - this.#toldAt < askAgainMs) return known;
    this.#asking ??= this.#ask().finally(() => {
      this.#asking = undefined;
    });
    await this.#asking;
    return this.#origins.find(authority);
  }

  async findUrl(url: URL): Promise<Destination | undefined> {
    await this.find(authorityOf(url));
    return this.#origins.findUrl(url);
  }

  /** Tries both hosts of the service: one may be out of reach, or redirect to the other. */
  async #ask(): Promise<void> {
    let failure: unknown;
    for (const destination of this.#origins.own) {
      try {
        await this.#askAt(destination);
        this.#toldAt = performance.now();
        return;
      } catch (error) {
        failure = error;
      }
    }
    throw failure;
  }

  async #askAt(destination: Destination): Promise<void> {
    const asked = { method: 'GET', path };
    const headers = { accept: 'application/json', 'user-agent': appendAppUserAgent(undefined) };
    const signal = AbortSignal.timeout(longestMs);
    try {
      const reply = await this.#upstream.send({ ...asked, destination, headers, signal });
      if (reply.statusCode !== 200) {
        reply.resume();
        throw new UpstreamFault('socket', 'the service did not tell its origins');
      }
      const reader = readNamedOrigins(this.#origins, asked, reply);
      if (reader) await pipeline(reply, reader.resume(), { signal });
      else reply.resume();
    } catch (error) {
      if (error instanceof UpstreamFault && !signal.aborted) throw error;
      throw new UpstreamFault(signal.aborted ? 'timeout' : 'socket', String(error));
    }
  }
}
