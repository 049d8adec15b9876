import { computed, effect, type ReadonlySignal, signal, untracked } from '@preact/signals';
import type { AppDependencies } from '../platform/dependencies.ts';
import { asJsonMap, isJsonObject, type JsonObject } from '../values/json.ts';
import {
  type LeftDraft,
  MiniAppDraftStore,
  newFormId,
  newRecord,
  readLeftDraft,
  readLeftDrafts,
  replaceLeftDraft,
  rewriteLeftDraft,
} from './draft-store.ts';
import type { FirstSave } from './saving/first-save.ts';

interface FormDraftOptions {
  readonly deps: Pick<AppDependencies, 'clock' | 'lifecycle' | 'random' | 'secureStorage'>;
  readonly kind: string;
  /** The record's id, or a name under which the drafts of new records are stored. */
  readonly id: string | number;
  /** The form's fields, always with the same keys in the same order: they are compared as texts. */
  readonly write: () => JsonObject;
  /** Puts a draft into the form. Its `over`, if it has one, is the state of the record that it was typed into. */
  readonly read: (draft: JsonObject) => void;
  /**
   * For records that may change while a draft is stored: applies the changes from `over` to `typed` to the record as
   * it is `now`. Without it a draft replaces all fields of the form.
   */
  readonly merge?: (typed: JsonObject, over: JsonObject, now: JsonObject) => JsonObject;
  /** The keys whose `typed` values contradict the record as it is `now`: the user has to look at them. */
  readonly findTorn?: (typed: JsonObject, over: JsonObject, now: JsonObject) => readonly string[];
  /** A new record that it sent without a reply is stored with the draft: the service may have it. */
  readonly firstSave?: Pick<FirstSave<unknown>, 'found' | 'onSending' | 'restore' | 'unanswered'>;
}

/** What the service has saved of a form, and under which id and version. */
interface SavedForm {
  readonly sent: JsonObject;
  /** The form's own fields, when `sent` also holds changes from elsewhere. */
  readonly typed?: JsonObject;
  readonly id: string | number;
  readonly version: string;
}

const isSame = (one: JsonObject, other: JsonObject) => JSON.stringify(one) === JSON.stringify(other);

/**
 * Stores what the user typed into a form and did not save: at each change, until the service has it. The next form for
 * the same record offers it, until the user restores or discards it, whatever else is typed or saved. Nothing is stored
 * before `begin`.
 */
export class FormDraft {
  readonly #options: FormDraftOptions;
  readonly #left = signal<readonly LeftDraft[]>([]);
  /** The newest stored draft of other forms for this record. */
  readonly offered: ReadonlySignal<JsonObject | undefined> = computed(() => this.#left.value[0]?.data);
  readonly isOffered: ReadonlySignal<boolean> = computed(() => this.offered.value !== undefined);
  #stop: () => void = () => {};
  /** For this form's own draft: another window may have the same record open, and stores another one. */
  readonly #store: MiniAppDraftStore;
  #id: string | number;
  /** The record as the service has it, in the form of `write`. */
  #saved: JsonObject | undefined;
  /** Another form's draft, sent without a reply, whose record may be the one that is saved here. */
  #heeded: LeftDraft | undefined;
  #isOver = false;

  constructor(options: FormDraftOptions) {
    const { deps, firstSave, id, kind } = options;
    this.#options = options;
    this.#id = id;
    this.#store = new MiniAppDraftStore(deps, kind, newFormId(deps, id));
    if (firstSave) firstSave.onSending = () => void this.#writeNow();
  }

  /** The form has something that the service may not have. */
  get #isChanged(): boolean {
    const { firstSave, write } = this.#options;
    return firstSave?.unanswered !== undefined || !isSame(write(), this.#saved ?? {});
  }

  /** The form's fields as they are stored. */
  get #words(): JsonObject {
    const { firstSave, write } = this.#options;
    const unanswered = firstSave?.unanswered;
    return { ...this.#overSaved(write()), ...(unanswered && { unanswered }) };
  }

  /** Adds the state of the record that the fields were typed into, when `merge` needs it. */
  #overSaved(words: JsonObject): JsonObject {
    const isMerged = this.#options.merge && this.#store.version !== newRecord;
    return isMerged ? { over: this.#saved, ...words } : words;
  }

  /** The form's fields as they would be with this draft restored. */
  #withDraft({ unanswered: _, earlier: __, ...words }: JsonObject, now: JsonObject): JsonObject {
    const { merge } = this.#options;
    const { over, ...typed } = words;
    return merge && isJsonObject(over) ? merge(typed, over, now) : words;
  }

  /** Deletes the offered drafts that would change nothing in the form. */
  #dropKnown(): void {
    const now = this.#options.write();
    this.#drop(({ data }) => data.unanswered === undefined && isSame(this.#withDraft(data, now), now));
  }

  #drop(isKnown: (draft: LeftDraft) => boolean): void {
    const known = this.#left.peek().filter(isKnown);
    if (known.length === 0) return;
    this.#left.value = this.#left.peek().filter((draft) => !known.includes(draft));
    for (const draft of known) void this.#replace(draft);
  }

  #replace(draft: LeftDraft, next?: LeftDraft): Promise<void> {
    return replaceLeftDraft(this.#options.deps.secureStorage, draft, next);
  }

  /** The drafts of other forms that still fit the record's `version`; a new record has none. Empty after `begin`. */
  async stored(version?: string): Promise<readonly LeftDraft[]> {
    if (version !== undefined) this.#store.version = version;
    const { deps, kind } = this.#options;
    return this.#saved ? [] : readLeftDrafts(deps.secureStorage, kind, this.#id, this.#store.version);
  }

  /**
   * Call it whenever the form has loaded the record, `saved`. The first call offers the `stored` drafts that differ
   * from it. `typed` was sent without a reply, and has turned out to be saved.
   */
  begin(saved: JsonObject, stored: readonly LeftDraft[] = [], typed?: JsonObject): void {
    const isFirst = this.#saved === undefined;
    if (typed && this.#saved) this.#goOnOffering(this.#saved, typed, saved);
    if (isFirst) {
      this.#stop = effect(() => {
        this.#options.write();
        untracked(() => this.keep());
      });
    }
    this.#saved = saved;
    if (isFirst) this.#left.value = stored.map((draft) => ({ ...draft, data: this.#overSaved(draft.data) }));
    this.#dropKnown();
    if (!isFirst) this.keep();
  }

  /** Stores the form, or deletes its draft when nothing is unsaved. Runs by itself at each change. */
  keep(): void {
    if (this.#saved === undefined || this.#isOver) return;
    if (this.#isChanged) this.#store.saveSoon(this.#words);
    else void this.#store.clear();
  }

  /** Call it before the form shows something else: what was typed is offered as a draft. */
  setAside(): void {
    const next = newFormId(this.#options.deps, this.#id);
    this.#left.value = [this.#store.leave(this.#words, next), ...this.#left.peek()];
  }

  restore(): void {
    const draft = this.#left.peek()[0];
    if (!draft) return;
    this.#left.value = this.#left.peek().slice(1);
    // What the draft replaces is offered in turn, by the same button.
    if (this.#isChanged) this.setAside();
    const { earlier: _, unanswered, ...words } = draft.data;
    this.#options.firstSave?.restore(unanswered);
    this.#options.read(words);
    this.#dropKnown();
    this.keep();
    // The old draft is deleted only once its fields are stored as this form's: the phone may be full.
    void this.#store.flush().then((isWritten) => (isWritten ? this.#replace(draft) : undefined));
  }

  discard(): void {
    const [draft] = this.#left.peek();
    this.#drop((one) => one === draft);
    this.#dropKnown();
  }

  /** Reads the offered drafts again: a form that was closed during its save may have deleted its draft since. */
  async followSaves(): Promise<void> {
    const { secureStorage } = this.#options.deps;
    const left = this.#left.peek().map(({ key }) => readLeftDraft(secureStorage, key, this.#store.version));
    const there = await Promise.all(left);
    this.#left.value = this.#left
      .peek()
      .flatMap(({ key }) => there.find((draft) => draft?.key === key) ?? []);
  }

  /**
   * Call it before a new record is sent. When another form has sent a similar one without a reply, the user may have
   * typed it again: `firstSave` then looks for that one on the service first.
   */
  heedLeft(isLike: (draft: JsonObject) => boolean): void {
    const { firstSave } = this.#options;
    if (!firstSave || firstSave.unanswered) return;
    this.#heeded = this.#left.peek().find(({ data }) => data.unanswered !== undefined && isLike(data));
    if (this.#heeded) firstSave.restore(this.#heeded.data.unanswered, this.#saved);
  }

  async #writeNow(): Promise<void> {
    this.#store.saveSoon(this.#words);
    await this.#store.flush();
  }

  /** The service has saved the form. What was typed since becomes a draft for the new version. */
  async settle({ sent, typed = sent, id, version }: SavedForm): Promise<void> {
    const before = this.#saved ?? {};
    this.#saved = sent;
    if (this.#store.version === newRecord) this.#leaveToNext(before, sent);
    else this.#goOnOffering(before, typed, sent);
    await this.#moveTo(id, version);
  }

  async #moveTo(id: string | number, version: string): Promise<void> {
    this.#id = id;
    await this.#store.moveTo(newFormId(this.#options.deps, id), version);
    if (this.#isChanged) await this.#writeNow();
  }

  /** The record was deleted: what was typed becomes the draft of a new one, whose form starts with `begun`. */
  async startAnew(id: string | number, begun: JsonObject): Promise<void> {
    this.#saved = begun;
    await this.#moveTo(id, newRecord);
  }

  /** Drafts of other new records are left to the next form: restored here, they would overwrite the saved record. */
  #leaveToNext(begun: JsonObject, sent: JsonObject): void {
    const { firstSave, merge = (typed: JsonObject) => typed } = this.#options;
    this.#drop(({ data }) => isSame(merge(this.#withDraft(data, sent), begun, sent), sent));
    const rest = this.#left.peek().find((draft) => draft === this.#heeded);
    if (rest && firstSave?.found !== undefined) {
      // This draft is of the record that was just saved. With its id, saving the draft later adds no second one.
      const lost = asJsonMap(rest.data.unanswered);
      const unanswered = { ...lost, id: firstSave.found, added: lost.body };
      void this.#replace(rest, rewriteLeftDraft(rest, { ...rest.data, unanswered }));
    }
    this.#left.value = [];
  }

  /** Brings the fields that were just saved into the offered drafts too: restoring one must not undo the save. */
  #goOnOffering(before: JsonObject, typed: JsonObject, sent: JsonObject): void {
    const { merge } = this.#options;
    if (!merge) return;
    this.#left.value = this.#left.peek().map((draft) => {
      const restored = this.#withDraft(draft.data, sent);
      const rest = merge(typed, before, restored);
      if (isSame(rest, restored)) return draft;
      const data = this.#withTorn(draft.data, rest, sent);
      if (isSame(rest, sent)) return { ...draft, data };
      const next = rewriteLeftDraft(draft, data);
      void this.#replace(draft, next);
      return next;
    });
    this.#dropKnown();
  }

  /** The draft's data, based on `sent`. Fields that contradict it keep the state that they were typed over. */
  #withTorn({ over, ...words }: JsonObject, rest: JsonObject, sent: JsonObject): JsonObject {
    const before = asJsonMap(over);
    const torn = over === undefined ? [] : (this.#options.findTorn?.(words, before, sent) ?? []);
    const pick = (from: JsonObject) => Object.fromEntries(torn.map((key) => [key, from[key]]));
    return { ...rest, ...pick(words), over: { ...sent, ...pick(before) } };
  }

  /** The record is deleted. */
  async end(): Promise<void> {
    this.#isOver = true;
    this.#drop(() => true);
    await this.#store.clear();
  }

  /** Call it when the form closes: what was typed last is written at once. */
  close(): void {
    this.#stop();
    this.#store.close();
  }
}
