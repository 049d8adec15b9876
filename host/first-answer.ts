import type { IncomingMessage, ServerResponse } from 'node:http';
import { pipeline } from 'node:stream';
import { appendAppUserAgent } from '../src/net/app-version.ts';
import { consentKey, startupRequest } from '../src/net/startup-config.ts';
import { agreementCookie } from '../src/platform/host-settings.ts';
import { readNamedOrigins } from './named-origins.ts';
import type { ServiceOrigins } from './service-origins.ts';
import type { Upstream } from './upstream.ts';

/** The app waits no longer for an answer either. */
const longestMs = 20_000;

/** A longer one is no configuration, and the page would be a burden to the phone. */
const longestText = 512 * 1024;

/** Before the user has agreed to it, nothing is asked of the service. */
export const hasAgreed = ({ headers: { cookie = '' } }: IncomingMessage, port: string): boolean =>
  cookie.split('; ').includes(`${agreementCookie(port)}=${consentKey}`);

/** What the service answers to the app's first request; nothing when it doesn't accept it, or when the page is gone. */
export async function fetchFirstAnswer(
  origins: ServiceOrigins,
  upstream: Upstream,
  request: IncomingMessage,
  response: ServerResponse,
): Promise<string | undefined> {
  const stopped = new AbortController();
  const stop = () => stopped.abort();
  response.on('close', stop);
  setTimeout(stop, longestMs).unref();
  const asked = {
    method: 'GET',
    destination: origins.own[0]!,
    path: startupRequest,
    headers: {
      accept: 'application/json',
      'accept-encoding': 'identity',
      'user-agent': appendAppUserAgent(request.headers['user-agent']),
    },
    signal: stopped.signal,
  };
  try {
    const reply = await upstream.send(asked);
    const reader = reply.statusCode === 200 ? readNamedOrigins(origins, asked, reply) : undefined;
    if (!reader) {
      reply.destroy();
      return undefined;
    }
    pipeline(reply, reader, () => {});
    let text = '';
    for await (const piece of reader.setEncoding('utf8')) {
      text += piece;
      if (text.length > longestText) return undefined;
    }
    return text;
  } catch {
    return undefined;
  }
}
