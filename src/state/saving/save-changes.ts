import { mergeChanges } from '../merge-changes.ts';
import type { SignedInClient } from '../per-session.ts';

interface ChangedRecord<T extends object, Saved> {
  readonly client: SignedInClient;
  readonly typed: T;
  /** The record as it was before the user changed it to `typed`. */
  readonly shown: T;
  /** The record as the service has it now; `undefined` when it has none: then all of `typed` is saved. */
  readonly read: () => Promise<Partial<T> | undefined>;
  /** Where fields of the record depend on one another. */
  readonly merge?: (typed: T, shown: T, now: T) => T;
  /** Sends the whole record. `now` is the service's record, into which the changes were merged. */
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
  // Another user may have signed in since: the record is not theirs.
  session.throwIfOver();
  if (!record) return write(typed, shown);
  const now = fieldsOf(record, typed);
  return write(merge(typed, shown, now), now);
}

/** The form's fields with the record's values. Those that the record lacks keep the form's value. */
function fieldsOf<T extends object>(record: Partial<T>, typed: T): T {
  const told = Object.entries(record).filter(([key]) => key in typed);
  return { ...typed, ...Object.fromEntries(told) };
}
