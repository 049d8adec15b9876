import { signal } from '@preact/signals';
import type { ApiClient } from '../../net/api-client.ts';
import type { JsonObject } from '../../net/api-error.ts';
import { textOrEmpty } from '../../net/json.ts';
import type { Session } from '../../net/session.ts';

/** What stands near the top of the ledger's pages: the service's words once they were heard. */
export const ledgerNotice = signal('排单表只供你自己记录，Tavlo 不参与约拍和收付款。');

const requests = new WeakMap<Session, Promise<JsonObject>>();

/**
 * The service's `notice`, its `intro` and whether that was read (`intro_seen`). The frame, the notice
 * strip and the introduction ask at the same time: a request under way answers them all.
 */
export function fetchLedgerState(client: ApiClient, today: string): Promise<JsonObject> {
  const { session } = client.tokens;
  const running = requests.get(session);
  if (running) return running;
  const request = loadState(client, today).finally(() => requests.delete(session));
  requests.set(session, request);
  return request;
}

async function loadState(client: ApiClient, today: string): Promise<JsonObject> {
  const state = await client.requestJson('GET', '/api/bookings/state', { query: { today } });
  ledgerNotice.value = textOrEmpty(state.notice) || ledgerNotice.value;
  return state;
}
