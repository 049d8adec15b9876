type Listener = () => void;

const listeners = new Map<Listener, unknown>();

/**
 * Tells every shown screen of the ledger that the service has taken a change of orders, events, money,
 * to-dos or days, so that each loads again and all agree. Whoever loads again anyway names itself and
 * is left out.
 */
export function tellLedgerChanged(by?: object): void {
  for (const [listener, owner] of [...listeners]) if (!by || owner !== by) listener();
}

/** Answers each change until the returned undo is called. `owner` is what its own changes name. */
export function onLedgerChanged(listener: Listener, owner?: object): () => void {
  listeners.set(listener, owner);
  return () => void listeners.delete(listener);
}
