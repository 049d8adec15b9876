import { mergeChanges } from '../merge-changes.ts';
import type { SignedInClient } from '../per-session.ts';

interface ChangedRecord<T extends object, Saved> {
  readonly client: SignedInClient;
  readonly typed: T;
  /** What `typed` began with. */
  readonly shown: T;
  /** The record as the service has it; nothing where it has none: then all that was typed is saved. */
  readonly read: () => Promise<Partial<T> | undefined>;
  /** Where fields of the record depend on one another. */
  readonly merge?: (typed: T, shown: T, now: T) => T;
  /** Sends the whole record. `now` is what the service had before. */
  readonly write: (merged: T, now: T) => Promise<Saved>;
}

/**
 * Saves a record that the service takes as a whole. Another phone may have changed it since it was shown here: it
 * is read anew first, and only what was changed here goes over it.
 */
export async function saveChanges<T extends object, Saved>({
  client,
  typed,
  shown,
  read,
  merge = mergeChanges,
  write,
}: ChangedRecord<T, Saved>): Promise<Saved> {
  const { session } = client.tokens;
  const record = await read();
  // Somebody else may have signed in since: it is no record of theirs.
  session.throwIfOver();
  if (!record) return write(typed, shown);
  const now = fieldsOf(record, typed);
  return write(merge(typed, shown, now), now);
}

/** Only the fields that the form has. One that the record leaves out keeps its typed value. */
function fieldsOf<T extends object>(record: Partial<T>, typed: T): T {
  const told = Object.entries(record).filter(([key]) => key in typed);
  return { ...typed, ...Object.fromEntries(told) };
}
