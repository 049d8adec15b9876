/*
 * Signs an account in without the app's pages, using the app's own client and storage classes.
 * `startSignedIn` runs it in a page at the app's origin and then opens the app there, which finds
 * what was stored.
 */
import { passwordLogin } from '../src/account/auth/sign-in-reply.ts';
import { ApiClient } from '../src/net/api-client.ts';
import { ServiceHosts } from '../src/net/service-hosts.ts';
import { TokenStore } from '../src/net/token-store.ts';
import { BrowserJournal } from '../src/platform/browser-journal.ts';
import { BrowserStorage } from '../src/platform/browser-storage.ts';
import { HostHttpClient } from '../src/platform/host-http-client.ts';
import { consentKey } from '../src/shell/startup/last-visit.ts';
import { dropDraftsOfOthers } from '../src/state/draft-store.ts';

/** Runs in the phone's browser, at the app's origin: the next start of the app finds the account signed in. */
export async function signInForNextStart(service: string, account: string, password: string): Promise<void> {
  // One storage for the tokens, the consent and the drafts, so that the next start finds them
  // together.
  const secureStorage = new BrowserStorage();
  const clock = { now: () => Date.now(), elapsed: () => performance.now() };
  const api = new ApiClient({
    httpClient: new HostHttpClient({ service, relay: '' }),
    clock,
    hosts: new ServiceHosts({ primary: new URL(service), alternate: undefined }, clock),
    tokens: new TokenStore(secureStorage),
  });
  // Without the consent the next start would stop at the agreement, though signed in.
  await secureStorage.write(consentKey, '1');
  const signedIn = await passwordLogin(api, account, '86', password);
  // Comes last, as the account's id is known only from the reply.
  await dropDraftsOfOthers({ secureStorage, journal: new BrowserJournal() }, signedIn.account?.uid);
}
