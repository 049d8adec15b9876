import { ApiError } from '../../net/api-error.ts';
import type { SignedInClient } from '../../state/per-session.ts';
import type { ScreenState } from '../../state/screen-state.ts';
import { tellUnsaved } from '../../state/tell-unsaved.ts';
import { tellLedgerChanged } from './ledger-news.ts';

/**
 * Sends a change of the ledger for a screen, which says itself what went wrong. To someone who has left it,
 * a message does: else he takes the change for made. All pages look again, for a lost answer does not say
 * that nothing was changed. Whoever has signed in since did not ask for it.
 */
export async function sendChange<T>(
  screen: ScreenState,
  client: SignedInClient,
  request: () => Promise<T>,
): Promise<T> {
  const { session } = client.tokens;
  try {
    return await request();
  } catch (error) {
    if (session.over.aborted || (error instanceof ApiError && error.isSessionEnded)) throw error;
    tellLedgerChanged();
    if (!screen.isShown) tellUnsaved();
    throw error;
  }
}
