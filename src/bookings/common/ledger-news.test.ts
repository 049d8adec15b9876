/*
 * Checks who hears a ledger change, by owner and until the undo runs.
 */
import { expect, test } from 'vitest';
import { onLedgerChanged, tellLedgerChanged } from './ledger-news.ts';

test('a change reaches every screen but the one that made it', () => {
  const heard: string[] = [];
  const page = {};
  const undo = [
    onLedgerChanged(() => heard.push('page'), page),
    onLedgerChanged(() => heard.push('calendar')),
  ];
  // The first telling skips 'page', the second reaches both, the third nobody.
  tellLedgerChanged(page);
  tellLedgerChanged();
  for (const stop of undo) stop();
  tellLedgerChanged();
  expect(heard).toEqual(['calendar', 'page', 'calendar']);
});
