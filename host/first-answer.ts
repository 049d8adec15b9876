import type { IncomingMessage } from 'node:http';
import { pipeline } from 'node:stream';
import { appendAppUserAgent } from '../src/net/app-version.ts';
import { decodeJson, isJsonObject } from '../src/net/json.ts';
import { consentKey, startupRequest } from '../src/net/startup-config.ts';
import { agreementCookie } from '../src/platform/host-settings.ts';
import { readNamedOrigins } from './named-origins.ts';
import type { ServiceOrigins } from './service-origins.ts';
import type { Upstream } from './upstream.ts';

/** After that the app asks by itself. */
const longestMs = 3000;

/** Before the user has agreed to it, nothing is asked of the service. */
export const hasAgreed = ({ headers: { cookie = '' } }: IncomingMessage, port: string): boolean =>
  cookie.split('; ').includes(`${agreementCookie(port)}=${consentKey}`);

/** What the service answers to the app's first request, as text; nothing when it accepts it not or too late. */
export async function fetchFirstAnswer(
  origins: ServiceOrigins,
  upstream: Upstream,
  browserAgent: string | undefined,
): Promise<string | undefined> {
  const asked = {
    method: 'GET',
    destination: origins.own[0]!,
    path: startupRequest,
    headers: {
      accept: 'application/json',
      'accept-encoding': 'identity',
      'user-agent': appendAppUserAgent(browserAgent),
    },
    signal: AbortSignal.timeout(longestMs),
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
    for await (const piece of reader.setEncoding('utf8')) text += piece;
    const answer = decodeJson(text);
    return isJsonObject(answer) ? JSON.stringify(answer) : undefined;
  } catch {
    return undefined;
  }
}
