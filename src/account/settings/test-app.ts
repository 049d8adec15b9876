import { signal } from '@preact/signals';
import type { AccountSummary } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import { testClient } from '../../net/test-client.ts';
import type { TestAnswer, TestService } from '../../platform/test-dependencies.ts';

export const refused = (code: string, message: string, status = 400): TestAnswer => ({
  status,
  json: { ok: false, code, message },
});

/** For tests: what the account's pages ask of the app, over a service for which the test answers. */
export async function testSettingsApp(service?: TestService) {
  const { client, phone, tokens } = await testClient(service);
  /** The codes of the errors that went to `handleApiErrorWithRecovery`. */
  const recovered: string[] = [];
  const app = {
    api: client,
    deps: phone.deps,
    account: signal<AccountSummary | undefined>({ uid: 7, displayName: '林夏', handle: 'linxia' }),
    handleApiErrorWithRecovery: async (error: ApiError) => {
      recovered.push(error.code);
      return true;
    },
  };
  /** The requests that changed something, as "POST /path" with their bodies. */
  const changes = () =>
    phone.requests
      .filter(({ method }) => method !== 'GET')
      .map(({ method, url, json }) => [`${method} ${url.pathname}`, json]);
  return { app, phone, tokens, recovered, changes };
}
