/*
 * Builds a small app object around a test client and returns it with the logs and the signal that
 * a test needs to check or steer a screen.
 */
import { signal } from '@preact/signals';
import type { AppScope } from './app-scope.ts';
import type { ApiError } from './net/api-error.ts';
import { testClient } from './net/test-client.ts';
import type { TestService } from './platform/test-dependencies.ts';

/** For tests: what screens ask of the app, over a service for which the test answers. */
export async function testApp(service?: TestService) {
  const { client, phone } = await testClient(service);
  const opened: string[] = [];
  const recovered: ApiError[] = [];
  // Returned as well, so that a test can start another session by changing the number.
  const session = signal(1);
  // Only these members exist. The cast hides that from the type check, so a screen that reads
  // another one gets `undefined`.
  const app = {
    api: client,
    deps: phone.deps,
    session,
    isGuest: signal(false),
    lowDataMode: signal(false),
    account: signal(undefined),
    billingAccount: signal(undefined),
    refreshBillingAccount: async () => {},
    isNativeFeatureOn: () => false,
    requireSignedIn: async () => true,
    openRoute: (path: string) => void opened.push(path),
    // Shares the log with `openRoute`; the prefix "web " tells them apart.
    openPath: (path: string) => void opened.push(`web ${path}`),
    handleApiErrorWithRecovery: async (error: ApiError) => {
      recovered.push(error);
      return false;
    },
  } as unknown as AppScope;
  return { app, phone, opened, recovered, session };
}
