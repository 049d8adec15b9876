import { perSession, type SignedInClient } from '../per-session.ts';

interface SeenRecords {
  /** The ids of those that a list has shown. */
  readonly listed: Set<number>;
  /** The ids of new ones whose save got its reply. */
  readonly answered: Set<number>;
}

const seen = perSession(() => new Map<string, SeenRecords>());

/** The records of one kind that the app knows: none of them was made by a save that got no reply. */
export function seenRecords(client: SignedInClient, kind: string): SeenRecords {
  const kinds = seen(client);
  const records = kinds.get(kind) ?? { listed: new Set(), answered: new Set() };
  kinds.set(kind, records);
  return records;
}

/** Call it with each list that is loaded; gives the list. */
export function noteListed<Rows extends readonly { readonly id?: number }[]>(
  client: SignedInClient,
  kind: string,
  rows: Rows,
): Rows {
  const { listed } = seenRecords(client, kind);
  for (const { id } of rows) if (id !== undefined) listed.add(id);
  return rows;
}
