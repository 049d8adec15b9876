import type { SignedInClient } from '../../state/per-session.ts';
import type { ScreenState } from '../../state/screen-state.ts';
import { tellUnsaved } from '../../state/tell-unsaved.ts';
import { tellLedgerChanged } from './ledger-news.ts';

/**
 * Sends a change of the ledger for a screen, which shows a failure itself. A user who has left the screen
 * gets a message, as otherwise the change would seem to be made. After a failure all pages load again: when
 * only the reply was lost, the change was made. After a sign-out nobody is told.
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
    if (session.over.aborted) throw error;
    tellLedgerChanged();
    if (!screen.isShown) tellUnsaved();
    throw error;
  }
}
