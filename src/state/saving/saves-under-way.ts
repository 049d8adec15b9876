import { perSession, type SignedInClient } from '../per-session.ts';

type Kind = 'order' | 'event' | 'plan';

/** By kind and id; a new record has no id. */
const savesOf = perSession(() => new Map<string, Promise<unknown>>());

const keyOf = (kind: Kind, id: number | undefined) => `${kind} ${id}`;

export function noteSave(
  client: SignedInClient,
  kind: Kind,
  id: number | undefined,
  saving: Promise<unknown>,
): void {
  const saves = savesOf(client);
  const key = keyOf(kind, id);
  // Several new records may go out at once.
  const all = Promise.allSettled([saves.get(key), saving]);
  saves.set(key, all);
  void all.then(() => saves.get(key) === all && saves.delete(key));
}

export const isBeingSaved = (client: SignedInClient, kind: Kind, id: number | undefined): boolean =>
  savesOf(client).has(keyOf(kind, id));

/**
 * Resolves once none of these records is being saved. A form saves its whole record: whatever else opens or changes the
 * record has to wait, or one of the two would undo the other. `undefined` stands for a new record.
 */
export async function savesEnded(
  client: SignedInClient,
  kind: Kind,
  ids: readonly (number | undefined)[],
): Promise<void> {
  const saves = savesOf(client);
  await Promise.allSettled(ids.map((id) => saves.get(keyOf(kind, id))));
}
