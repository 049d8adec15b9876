import { ApiError, fateOf } from '../../net/api-error.ts';
import { showTwoWayDialog } from '../../ui/layers/dialogs.tsx';
import { asJsonMap, isJsonObject, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import type { LeftDraft } from '../draft-store.ts';
import { isSameValue } from '../merge-rows.ts';
import { perSession, type SignedInClient } from '../per-session.ts';
import type { ScreenState } from '../screen-state.ts';
import { type SavingPhone, UnansweredSaves } from './unanswered-saves.ts';

/** A record of the list in which a new one would stand. */
export interface ListedRecord {
  readonly id: number;
  /** What a form would send for it, as far as the list tells. */
  readonly body: JsonObject;
}

interface FirstSaveOptions<Saved> {
  /** The user whose records they are: another one may have records with the same ids. */
  readonly client: SignedInClient;
  readonly kind: string;
  /** Loads the list that the new record will be in. */
  readonly list: (body: JsonObject) => Promise<readonly ListedRecord[]>;
  /** For records that another phone may move to another list, such as orders to another event. */
  readonly elsewhere?: {
    /** Whether any list may hold a record that looks like this one. */
    readonly mayHave: (body: JsonObject) => Promise<boolean>;
    /** The records in the other lists that look like this one. */
    readonly list: (body: JsonObject, signal?: AbortSignal) => Promise<readonly ListedRecord[]>;
  };
  /** While it is shown, the user is asked whether a record that another phone has changed is the lost one. */
  readonly form: Pick<ScreenState, 'isShown'>;
  /** What the user knows a record by. */
  readonly nameOf: (body: JsonObject) => string;
  /** What tells apart records that may share a name. Without it the name does. */
  readonly keyOf?: (body: JsonObject) => string;
  /**
   * For forms without a draft: keeps the unanswered save on the phone. What is typed next may be quite
   * another record, so only one with the same name is taken for the lost one.
   */
  readonly phone?: SavingPhone;
  /** The form stays for the next record. What is typed after a lost reply may be that one: the user is asked. */
  readonly isForMany?: boolean;
  readonly add: (body: JsonObject) => Promise<Saved>;
  /**
   * Changes a record whose answer was lost: `sent` is what was sent last, and `added` what it was added with, where
   * that is known.
   */
  readonly change: (id: number, body: JsonObject, sent: JsonObject, added?: JsonObject) => Promise<Saved>;
  readonly idOf: (saved: Saved) => number | undefined;
}

/** A new record that went out and was not answered. */
interface Sent {
  readonly body: JsonObject;
  /** The ids in its list before it was sent: none of them can be the lost record. */
  readonly known: readonly number[];
  /** False for drafts of earlier versions, which noted only the records that looked like it. */
  readonly knowsAll: boolean;
  /** The same for the other lists. Without these ids they are not searched: an old record would be found. */
  readonly elsewhere?: readonly number[];
  /** Its id, once it was found on the service. */
  readonly id?: number;
  /** What it was added with, once it was found. Earlier drafts don't tell. */
  readonly added?: JsonObject;
  /**
   * Where another form has sent it: what this form began with before the user typed. Even an equal record may
   * be meant as a second one then.
   */
  readonly begun?: JsonObject;
}

/** Most replies arrive within this time. */
const lateMs = 2000;

/** New records whose save was answered: none of them is one whose answer was lost, however alike. */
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
  readonly #kept: UnansweredSaves | undefined;
  #sent: Sent | undefined;
  #found: number | undefined;
  /** Runs before the record goes out: the moment to note `unanswered`, should the app end now. */
  onSending: (() => void) | undefined;

  constructor(options: FirstSaveOptions<Saved>) {
    this.#options = options;
    this.#answered = answeredOf(options.client, options.kind);
    this.#kept = options.phone && new UnansweredSaves(options.phone, options.kind);
  }

  /** The record that the last save has found and changed; nothing where it has added one. */
  get found(): number | undefined {
    return this.#found;
  }

  /** What was sent without an answer, as a draft may keep it. */
  get unanswered(): JsonObject | undefined {
    return this.#sent && { ...this.#sent };
  }

  /**
   * Goes on with the unanswered save that a draft has kept. `begun` is given where the draft's words are not
   * in the form: what that began with before the user typed.
   */
  restore(unanswered: unknown, begun = asJsonMap(unanswered).begun): void {
    this.#sent = readSent(unanswered, begun);
  }

  /** The form is for another record now. */
  forget(): void {
    this.#sent = undefined;
    this.#kept?.leave();
  }

  /** `begun` is what the form began with: the rest was typed. */
  async send(body: JsonObject, begun: JsonObject = {}): Promise<Saved> {
    const { add, change, client, elsewhere, list } = this.#options;
    const { session } = client.tokens;
    const alike = this.#sent ? [] : await this.#sentAlike(body);
    // The oldest save: it rules out the fewest records.
    const earlier = this.#sent ?? readSent(alike.at(-1)?.data, begun);
    const id = earlier && (await this.#findLost(earlier, body));
    // Asked before the record is sent: afterwards the answer would be the record itself.
    const mayHave = id === undefined ? elsewhere?.mayHave(body).catch(() => true) : undefined;
    const sent: Sent =
      earlier && id !== undefined
        ? { ...earlier, body, id, begun: undefined, added: addedOf(earlier, id) }
        : { body, known: (await list(body)).map((record) => record.id), knowsAll: true };
    // Somebody else may have signed in since: it is no record of theirs.
    session.throwIfOver();
    this.#sent = sent;
    this.onSending?.();
    this.#kept?.note({ ...sent });
    this.#kept?.drop(alike);
    const answered = new AbortController();
    try {
      const saving = earlier && id !== undefined ? change(id, body, earlier.body, sent.added) : add(body);
      if (mayHave) void this.#noteElsewhere(sent, mayHave, saving, answered.signal);
      const saved = await saving;
      answered.abort();
      this.#settle();
      this.#found = id;
      this.#note(id ?? this.#options.idOf(saved));
      return saved;
    } catch (error) {
      // A found record still exists after a failed change, unless the service says that it is gone.
      const isNone =
        id === undefined ? fateOf(error) !== 'unknown' : error instanceof ApiError && error.isGone;
      if (isNone) this.#settle();
      throw error;
    }
  }

  #settle(): void {
    this.#sent = undefined;
    this.#kept?.settle();
  }

  /** Unanswered saves of other forms, under the same name. */
  async #sentAlike(body: JsonObject): Promise<readonly LeftDraft[]> {
    const left = (await this.#kept?.others()) ?? [];
    return left.filter(({ data }) => this.#isNamedLike(asJsonMap(data.body), body));
  }

  #isNamedLike(one: JsonObject, other: JsonObject): boolean {
    const { nameOf, keyOf = nameOf } = this.#options;
    return keyOf(one) === keyOf(other);
  }

  /**
   * Notes the ids in the other lists. They are of use only if the reply to the save is lost, so they are
   * loaded once it is late. The new record can't be among them: it is in its own list.
   */
  async #noteElsewhere(
    sent: Sent,
    mayHave: Promise<boolean>,
    saving: Promise<unknown>,
    answered: AbortSignal,
  ): Promise<void> {
    const { client, elsewhere } = this.#options;
    const { session } = client.tokens;
    const late = new Promise((resolve) => setTimeout(resolve, lateMs));
    try {
      await Promise.race([saving.catch(() => {}), late]);
      const mayStand = await mayHave;
      // Somebody else may have signed in since.
      session.throwIfOver();
      if (this.#sent !== sent) return;
      const records = mayStand ? await elsewhere!.list(sent.body, answered) : [];
      if (this.#sent !== sent) return;
      this.#sent = { ...sent, elsewhere: records.map(({ id }) => id) };
      this.onSending?.();
    } catch {
      // then only the record's own list is searched
    }
  }

  async #findLost(sent: Sent, typed: JsonObject): Promise<number | undefined> {
    const { body, known, knowsAll, elsewhere, id, begun } = sent;
    const { elsewhere: others, form, isForMany, list, nameOf } = this.#options;
    const isTypedAnew = begun !== undefined || (isForMany && !isSameValue(typed, body));
    if (id !== undefined && !isTypedAnew) return id;
    const compare = (records: readonly ListedRecord[]) =>
      records
        .filter((record) => ![...known, ...(elsewhere ?? []), ...this.#answered].includes(record.id))
        .map((record) => ({
          record,
          differences: countDifferences(body, record.body),
          // A record that was found before may still have its old name: changing it may have failed.
          isNamedSo: record.id === id || this.#isNamedLike(record.body, body),
        }));
    let found = compare(await list(body));
    if (elsewhere && others && !found.some(({ differences }) => differences === 0)) {
      found = [...found, ...compare(await others.list(body))];
    }
    if (this.#kept) found = found.filter(({ isNamedSo }) => isNamedSo);
    const [likeliest] = found.sort(
      (a, b) =>
        Number(b.isNamedSo) - Number(a.isNamedSo) ||
        a.differences - b.differences ||
        b.record.id - a.record.id,
    );
    if (!likeliest) return undefined;
    const { differences, record } = likeliest;
    if (differences === 0 && !isTypedAnew) return record.id;
    if (!knowsAll) return undefined;
    const isNew = await askWhetherNew(form, nameOf(record.body));
    if (isNew === undefined) throw new ApiError(0, 'arrived', '还没有保存。');
    return isNew ? undefined : record.id;
  }

  #note(id: number | undefined): void {
    if (id !== undefined) this.#answered.add(id);
  }
}

/** As a draft has kept it; nothing without the known ids, which tell the lost record from older ones. */
function readSent(unanswered: unknown, begun: unknown): Sent | undefined {
  const { body, known, knowsAll, elsewhere, id, added } = asJsonMap(unanswered);
  if (!Array.isArray(known)) return undefined;
  return {
    body: asJsonMap(body),
    known: readIds(known),
    knowsAll: knowsAll === true,
    ...(Array.isArray(elsewhere) && { elsewhere: readIds(elsewhere) }),
    id: jsonIntOrNull(id),
    ...(isJsonObject(added) && { added }),
    ...(isJsonObject(begun) && { begun }),
  };
}

/** Asks whether a new record is another one than that which has arrived under this name. */
const askWhetherNew = async (
  form: Pick<ScreenState, 'isShown'>,
  name: string,
): Promise<boolean | undefined> =>
  form.isShown
    ? showTwoWayDialog({
        title: name || undefined,
        message: '可能已经保存过，仍要新建吗？',
        cancelLabel: '就是它',
        confirmLabel: '新建',
      })
    : undefined;

/** What the found record was added with, as far as that is known. */
const addedOf = ({ added, begun, body, id }: Sent, found: number) => begun ?? (id === found ? added : body);

const readIds = (list: readonly unknown[]) => list.flatMap((one) => jsonIntOrNull(one) ?? []);

const countDifferences = (sent: JsonObject, there: JsonObject): number =>
  Object.entries(sent).filter(([key, value]) => key in there && !isSameValue(value, there[key])).length;
