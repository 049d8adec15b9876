import type { ApiClient } from '../net/api-client.ts';

type Kind = 'order' | 'event' | 'plan';

/** By kind and id; a new record has none. */
const saves = new WeakMap<ApiClient, Map<string, Promise<unknown>>>();

const keyOf = (kind: Kind, id: number | undefined) => `${kind} ${id}`;

export function noteSave(
  client: ApiClient,
  kind: Kind,
  id: number | undefined,
  saving: Promise<unknown>,
): void {
  saves.set(client, new Map(saves.get(client)).set(keyOf(kind, id), saving));
}

/**
 * Resolves once none of these records is being saved. A form saves its whole record: whatever opens or changes
 * one waits for it, else one of the two would undo the other. A new one is neither there nor lost till then.
 */
export async function savesEnded(
  client: ApiClient,
  kind: Kind,
  ids: readonly (number | undefined)[],
): Promise<void> {
  await Promise.allSettled(ids.map((id) => saves.get(client)?.get(keyOf(kind, id))));
}
