/*
 * Builds a client on the clock, HTTP client and storage of a single test phone, and returns the
 * parts it shares with the test, so that a change to the tokens also reaches the client.
 */
import { TestPhone, type TestService } from '../platform/test-dependencies.ts';
import { ApiClient } from './api-client.ts';
import { ServiceHosts } from './service-hosts.ts';
import type { SessionTokens } from './session-tokens.ts';
import { TokenStore } from './token-store.ts';

/** A client over a phone that the test drives, signed in unless told otherwise. */
export async function testClient(service?: TestService, { signedIn = true } = {}) {
  const phone = new TestPhone(service);
  const { clock, httpClient, secureStorage } = phone.deps;
  const tokens = new TokenStore(secureStorage);
  const hosts = new ServiceHosts(phone.deps.service, clock);
  const client = new ApiClient({ httpClient, hosts, clock, tokens });
  if (signedIn) await tokens.startSession(testTokens(phone, 'first'));
  return { phone, client, tokens, hosts };
}

/**
 * Expiry counts from the phone's own time. The session id is the same for each name, so the token
 * store takes two such sets for one session.
 */
export const testTokens = (phone: TestPhone, name: string, lifetimeMs = 3_600_000): SessionTokens => ({
  accessToken: `access-${name}`,
  refreshToken: `refresh-${name}`,
  accessExpiresAt: phone.now + lifetimeMs,
  sessionId: 1,
});
