import { ApiError, fateOf, type JsonObject } from '../net/api-error.ts';
import { asJsonMap, jsonIntOrNull } from '../net/json.ts';
import { perSession, type SignedInClient } from './per-session.ts';

interface FirstSaveOptions<Saved> {
  /** Whose records they are, and which: another user may have some with the same ids. */
  readonly client: SignedInClient;
  readonly kind: string;
  /** The ids of all records of the service that look like this one. */
  readonly findEqual: (body: JsonObject) => Promise<readonly number[]>;
  readonly add: (body: JsonObject) => Promise<Saved>;
  /** `sent` is what the record was added with, when its answer was lost. */
  readonly change: (id: number, body: JsonObject, sent?: JsonObject) => Promise<Saved>;
  readonly idOf: (saved: Saved) => number | undefined;
}

/** A new record that went out and was not answered. */
interface Sent {
  readonly body: JsonObject;
  /** The records that looked like it before: none of them can be it. */
  readonly known: readonly number[];
  /** Once it was found. */
  readonly id?: number;
}

/** Records whose save was answered: none of them is one whose answer was lost, however alike. */
const answeredIds = perSession(() => new Map<string, Set<number>>());

function answeredOf(client: SignedInClient, kind: string): Set<number> {
  const lists = answeredIds(client);
  const ids = lists.get(kind) ?? new Set();
  lists.set(kind, ids);
  return ids;
}

/**
 * Saves a new record once. One whose answer was lost may have arrived all the same: the next attempt looks for
 * it and changes it instead of adding a second one. Two records that look alike are two records, so only one
 * that did not exist before the first attempt can be the lost one.
 */
export class FirstSave<Saved> {
  readonly #options: FirstSaveOptions<Saved>;
  readonly #answered: Set<number>;
  #sent: Sent | undefined;
  /** Runs before the record goes out: the moment to note `unanswered`, should the app end now. */
  onSending: (() => void) | undefined;

  constructor(options: FirstSaveOptions<Saved>) {
    this.#options = options;
    this.#answered = answeredOf(options.client, options.kind);
  }

  /** What was sent without an answer, as a draft may keep it. */
  get unanswered(): JsonObject | undefined {
    return this.#sent && { ...this.#sent };
  }

  restore(unanswered: unknown): void {
    const { body, known, id } = asJsonMap(unanswered);
    // Without the records that stood there before, none can be told from the lost one.
    if (!Array.isArray(known)) return;
    const ids = known.flatMap((one) => jsonIntOrNull(one) ?? []);
    this.#sent = { body: asJsonMap(body), known: ids, id: jsonIntOrNull(id) };
  }

  /** The form is for another record now. */
  forget(): void {
    this.#sent = undefined;
  }

  async send(body: JsonObject): Promise<Saved> {
    const { add, change, client, findEqual } = this.#options;
    const { session } = client.tokens;
    const earlier = this.#sent;
    const id = earlier && (await this.#findLost(earlier));
    const known = id === undefined ? await findEqual(body) : [];
    // Somebody else may have signed in since: it is no record of theirs.
    session.throwIfOver();
    this.#sent = { body, known, id };
    this.onSending?.();
    try {
      const saved = await (id === undefined ? add(body) : change(id, body, earlier?.body));
      this.#sent = undefined;
      this.#note(id ?? this.#options.idOf(saved));
      return saved;
    } catch (error) {
      // Of a record that was found, only its absence says that the service has none.
      const isNone =
        id === undefined ? fateOf(error) !== 'unknown' : error instanceof ApiError && error.status === 404;
      if (isNone) this.#sent = undefined;
      throw error;
    }
  }

  /** Changes a record that the service is known to have. */
  async change(id: number, body: JsonObject): Promise<Saved> {
    const saved = await this.#options.change(id, body);
    this.#note(id);
    return saved;
  }

  async #findLost({ body, known, id }: Sent): Promise<number | undefined> {
    if (id !== undefined) return id;
    const equal = await this.#options.findEqual(body);
    const ids = equal.filter((one) => !known.includes(one) && !this.#answered.has(one));
    return ids.length > 0 ? Math.max(...ids) : undefined;
  }

  #note(id: number | undefined): void {
    if (id !== undefined) this.#answered.add(id);
  }
}
