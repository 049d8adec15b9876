import { perSession, type SignedInClient } from '../per-session.ts';

type Kind = 'order' | 'event' | 'plan';

/** The newest save of each record, by kind and id. All new records of a kind share a key. */
const savesOf = perSession(() => new Map<string, Promise<unknown>>());

const keyOf = (kind: Kind, id: number | undefined) => `${kind} ${id}`;

export function noteSave(
  client: SignedInClient,
  kind: Kind,
  id: number | undefined,
  saving: Promise<unknown>,
): void {
  savesOf(client).set(keyOf(kind, id), saving);
}

/**
 * Resolves once none of these records is being saved. A form saves its whole record: whatever loads or
 * changes the same one waits, else one of the two would undo the other.
 */
export async function savesEnded(
  client: SignedInClient,
  kind: Kind,
  ids: readonly (number | undefined)[],
): Promise<void> {
  const saves = savesOf(client);
  await Promise.allSettled(ids.map((id) => saves.get(keyOf(kind, id))));
}
