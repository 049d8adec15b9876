import { ApiError, fateOf } from '../../net/api-error.ts';
import { showTwoWayDialog } from '../../ui/layers/dialogs.tsx';
import { asJsonMap, isJsonObject, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import type { LeftDraft } from '../draft-store.ts';
import { isSameValue } from '../merge-rows.ts';
import { perSession, type SignedInClient } from '../per-session.ts';
import type { ScreenState } from '../screen-state.ts';
import { type SavingPhone, UnansweredSaves } from './unanswered-saves.ts';

/** A record in the list that the new one belongs to. */
export interface ListedRecord {
  readonly id: number;
  /** What a form would send for it, as far as the list tells. */
  readonly body: JsonObject;
}

interface FirstSaveOptions<Saved> {
  /** With `kind`, tells whose records these are, and which: others may have the same ids. */
  readonly client: SignedInClient;
  readonly kind: string;
  /** The service's list that this record belongs to. */
  readonly list: (body: JsonObject) => Promise<readonly ListedRecord[]>;
  /** For records that another phone may move to another list. */
  readonly elsewhere?: {
    /** Whether any list may have a record that looks like this one. */
    readonly mayHave: (body: JsonObject) => Promise<boolean>;
    /** The records in other lists that look like it. */
    readonly list: (body: JsonObject, signal?: AbortSignal) => Promise<readonly ListedRecord[]>;
  };
  /** Another phone may have changed the lost record: while this form is shown, the user is asked which one it is. */
  readonly form: Pick<ScreenState, 'isShown'>;
  /** What the user knows a record by. */
  readonly nameOf: (body: JsonObject) => string;
  /** Identifies the lost record even after another phone has changed it, when its name can't. */
  readonly keyOf?: (body: JsonObject) => string;
  /**
   * For forms without a draft: stores what was sent without a reply, which they would forget. What is typed next may be
   * a quite different record, so the user is asked only about one with the same name.
   */
  readonly phone?: SavingPhone;
  /** For a form that stays open for the next record: other input after a lost reply may be that. The user is asked. */
  readonly isForMany?: boolean;
  readonly add: (body: JsonObject) => Promise<Saved>;
  /**
   * Changes a record whose reply was lost: `sent` is what was sent last, and `added` what it was added with, if that is
   * known.
   */
  readonly change: (id: number, body: JsonObject, sent: JsonObject, added?: JsonObject) => Promise<Saved>;
  readonly idOf: (saved: Saved) => number | undefined;
}

/** A new record that was sent, but got no reply. */
interface Sent {
  readonly body: JsonObject;
  /** The ids of the records that were in its list before: none of them can be the lost one. */
  readonly known: readonly number[];
  /** False in drafts of earlier versions of the app: there `known` has only the records that looked like this one. */
  readonly knowsAll: boolean;
  /** The same for the other lists. Without it those are not searched: an old record could pass for the lost one. */
  readonly elsewhere?: readonly number[];
  /** The lost record's id, once it was found on the service. */
  readonly id?: number;
  /** What it was added with, once it was found. Drafts of earlier versions of the app lack it. */
  readonly added?: JsonObject;
  /**
   * What this form began with, when another form has sent the record and the user typed one anew here. Even an equal
   * record may then be meant as a second one.
   */
  readonly begun?: JsonObject;
}

/** Most replies have arrived by then. */
const lateMs = 2000;

/** The ids of new records whose save got its reply: none of them can be a lost one, however alike. */
const answeredIds = perSession(() => new Map<string, Set<number>>());

function answeredOf(client: SignedInClient, kind: string): Set<number> {
  const lists = answeredIds(client);
  const ids = lists.get(kind) ?? new Set();
  lists.set(kind, ids);
  return ids;
}

/**
 * Saves a new record once. When the reply is lost, the service may have added the record all the same: the next attempt
 * looks for it, and changes it instead of adding a second one. Records may look alike, so only one that did not exist
 * before the first attempt can be the lost one.
 */
export class FirstSave<Saved> {
  readonly #options: FirstSaveOptions<Saved>;
  readonly #answered: Set<number>;
  readonly #kept: UnansweredSaves | undefined;
  #sent: Sent | undefined;
  #found: number | undefined;
  /** Called before the record is sent: `unanswered` has to be stored now, because the app may end before the reply. */
  onSending: (() => void) | undefined;

  constructor(options: FirstSaveOptions<Saved>) {
    this.#options = options;
    this.#answered = answeredOf(options.client, options.kind);
    this.#kept = options.phone && new UnansweredSaves(options.phone, options.kind);
  }

  /** The id of the lost record that the last save has found and changed; `undefined` when it has added one. */
  get found(): number | undefined {
    return this.#found;
  }

  /** What was sent without a reply, to be stored in a draft. */
  get unanswered(): JsonObject | undefined {
    return this.#sent && { ...this.#sent };
  }

  /**
   * Takes over what a draft has stored as `unanswered`. `begun` is what the form began with, when the user has typed
   * the record anew instead of restoring the draft.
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
    // The oldest one, which excludes the fewest records.
    const earlier = this.#sent ?? readSent(alike.at(-1)?.data, begun);
    const id = earlier && (await this.#findLost(earlier, body));
    // Asked before the record is sent, or the answer would count that one too.
    const mayHave = id === undefined ? elsewhere?.mayHave(body).catch(() => true) : undefined;
    const sent: Sent =
      earlier && id !== undefined
        ? { ...earlier, body, id, begun: undefined, added: addedOf(earlier, id) }
        : { body, known: (await list(body)).map((record) => record.id), knowsAll: true };
    // Another user may have signed in since: the record must not be added to theirs.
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
      // A record that was found stays on the service when changing it fails, unless it was deleted.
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

  /** The records of the same name that other forms have sent without a reply. */
  async #sentAlike(body: JsonObject): Promise<readonly LeftDraft[]> {
    const left = (await this.#kept?.others()) ?? [];
    return left.filter(({ data }) => this.#isNamedLike(asJsonMap(data.body), body));
  }

  #isNamedLike(one: JsonObject, other: JsonObject): boolean {
    const { nameOf, keyOf = nameOf } = this.#options;
    return keyOf(one) === keyOf(other);
  }

  /**
   * Notes which similar records the other lists have. Only a lost reply makes that useful, so the service is asked only
   * once the reply is late, and the save does not wait for it. The new record may exist by then, but in its own list.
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
      // Another user may have signed in since.
      session.throwIfOver();
      if (this.#sent !== sent) return;
      const records = mayStand ? await elsewhere!.list(sent.body, answered) : [];
      if (this.#sent !== sent) return;
      this.#sent = { ...sent, elsewhere: records.map(({ id }) => id) };
      this.onSending?.();
    } catch {
      // then the lost record is looked for only in its own list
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
          // A record that was found before may still have its old name, because changing it failed.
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

/** Reads `unanswered` from a draft. `undefined` without `known`: the lost record could not be told from older ones. */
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

/** Asks whether to add a new record, although the service has one of this name that may be the lost one. */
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
