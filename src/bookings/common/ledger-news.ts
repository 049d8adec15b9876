import { News } from '../../state/news.ts';

const news = new News();

/**
 * Tells every open screen of the ledger, also those behind another one, that the service has taken a change
 * of orders, events, money, to-dos or days: each loads again, so that all agree. A screen that loads again
 * anyway passes itself as `by`, and is not told.
 */
export const tellLedgerChanged = (by?: object): void => news.tell(undefined, by);

/** Calls the listener at each change, except those told by `owner`, until the returned undo is called. */
export const onLedgerChanged = (listener: () => void, owner?: object): (() => void) =>
  news.listen(listener, owner);
