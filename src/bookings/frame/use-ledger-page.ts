import { useEffect } from 'preact/hooks';
import { useScreenState } from '../../state/use-screen-state.ts';
import type { LedgerPageState } from './ledger-page-state.ts';

/** The state of a page that loads as soon as it stands. */
export function useLedgerPage<T extends LedgerPageState<unknown>>(create: () => T): T {
  const state = useScreenState(create);
  useEffect(() => void state.load(), [state]);
  return state;
}
