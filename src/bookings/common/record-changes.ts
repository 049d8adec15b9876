import type { SignedInClient } from '../../state/per-session.ts';
import { saveChanges } from '../../state/saving/save-changes.ts';
import type { Fault, RecordFormat } from './record-format.ts';

interface RecordChange<Fields, Saved> {
  readonly typed: Fields;
  /** What `typed` began with. */
  readonly shown: Fields;
  readonly read: () => Promise<Fields>;
  /** Throws: the record is `now` such that the user has to look at it first. */
  readonly refuse: (doubt: Fault, merged: Fields, now: Fields) => never;
  readonly write: (merged: Fields) => Promise<Saved>;
}

/** Saves the changes of one form to a record that another phone may change too, also after a lost reply. */
export class RecordChanges<Fields extends object> {
  readonly #client: SignedInClient;
  readonly #format: RecordFormat<Fields>;
  /** Saves whose reply was lost: the service may have them, and not what the form began with. */
  #unanswered: readonly Fields[] = [];

  constructor(client: SignedInClient, format: RecordFormat<Fields>) {
    this.#client = client;
    this.#format = format;
  }

  /** The save that had no reply and is in the record as it is `now`: the form's next changes are over that one. */
  arrivedIn(now: Fields, shown: Fields): Fields | undefined {
    const { merge, write } = this.#format;
    const isSame = (one: Fields) => JSON.stringify(write(one)) === JSON.stringify(write(now));
    return this.#unanswered.findLast((typed) => isSame(merge(typed, shown, now)));
  }

  save<Saved>({ typed, shown, read, refuse, write }: RecordChange<Fields, Saved>): Promise<Saved> {
    let doubt: Fault | undefined;
    return saveChanges({
      client: this.#client,
      typed,
      shown,
      read,
      merge: (_typed, _shown, now) => {
        const joined = this.#format.join(typed, this.arrivedIn(now, shown) ?? shown, now);
        doubt = joined.doubt;
        return joined.fields;
      },
      write: async (merged, now) => {
        if (doubt) refuse(doubt, merged, now);
        this.#unanswered = [...this.#unanswered, typed];
        const saved = await write(merged);
        this.#unanswered = [];
        return saved;
      },
    });
  }

  /** The form is for another record now. */
  forget(): void {
    this.#unanswered = [];
  }
}
