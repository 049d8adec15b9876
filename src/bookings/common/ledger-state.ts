import { signal } from '@preact/signals';
import type { ApiClient } from '../../net/api-client.ts';
import type { Session } from '../../net/session.ts';
import { textOrEmpty } from '../../values/json.ts';

/** The notice at the top of the ledger's pages: this text until the service has sent its own. */
export const ledgerNotice = signal('排单表只供你自己记录，Tavlo 不参与约拍和收付款。');

interface LedgerState {
  readonly notice: string;
  readonly intro: string;
  readonly isIntroSeen: boolean;
}

const requests = new WeakMap<Session, Promise<LedgerState>>();

/**
 * What the service has to say of the ledger. The frame, the notice strip and the introduction ask at the same
 * time: a request under way answers them all.
 */
export function fetchLedgerState(client: ApiClient, today: string): Promise<LedgerState> {
  const { session } = client.tokens;
  const running = requests.get(session);
  if (running) return running;
  const request = loadState(client, today).finally(() => requests.delete(session));
  requests.set(session, request);
  return request;
}

async function loadState(client: ApiClient, today: string): Promise<LedgerState> {
  const reply = await client.requestJson('GET', '/api/bookings/state', { query: { today } });
  const notice = textOrEmpty(reply.notice);
  ledgerNotice.value = notice || ledgerNotice.value;
  return { notice, intro: textOrEmpty(reply.intro), isIntroSeen: reply.intro_seen === true };
}
