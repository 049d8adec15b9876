import { News } from '../../state/news.ts';

const news = new News();

/**
 * Tells every shown screen of the ledger that the service has taken a change of orders, events, money,
 * to-dos or days, so that each loads again and all agree. Whoever loads again anyway names itself and
 * is left out.
 */
export const tellLedgerChanged = (by?: object): void => news.tell(undefined, by);

/** Answers each change until the returned undo is called. `owner` is what its own changes name. */
export const onLedgerChanged = (listener: () => void, owner?: object): (() => void) =>
  news.listen(listener, owner);
