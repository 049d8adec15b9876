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
  /** The record's id, or what stands for it while there is none. */
  readonly id: string | number;
  /** What stands in the form, always with the same keys in the same order. */
  readonly write: () => JsonObject;
  /** Brings what was typed before into the form. With `over` it was typed into that state of the record. */
  readonly read: (draft: JsonObject) => void;
  /**
   * For records that may change while a draft waits: what was `typed` over an earlier state, over the record as it
   * is `now`. Without it a draft takes the place of all that stands in the form.
   */
  readonly merge?: (typed: JsonObject, over: JsonObject, now: JsonObject) => JsonObject;
  /** The keys of what was `typed` that contradicts the record as it is `now`: the user has to see both. */
  readonly findTorn?: (typed: JsonObject, over: JsonObject, now: JsonObject) => readonly string[];
  /** Kept with the draft: whether the record may have arrived must outlive the app. */
  readonly firstSave?: Pick<FirstSave<unknown>, 'found' | 'onSending' | 'restore' | 'unanswered'>;
}

/** What the service has taken of a form, and as what. */
interface SavedForm {
  readonly sent: JsonObject;
  /** What stood in the form, where the service got more than that. */
  readonly typed?: JsonObject;
  readonly id: string | number;
  readonly version: string;
}

const isSame = (one: JsonObject, other: JsonObject) => JSON.stringify(one) === JSON.stringify(other);

/**
 * What the user typed into a form and did not save: kept at each change, given up once the service has it, and
 * offered when a form for the same record opens. What is on offer stays so until the user answers, whatever else is
 * typed or saved. It starts keeping when `begin` has told what the service has.
 */
export class FormDraft {
  readonly #options: FormDraftOptions;
  readonly #left = signal<readonly LeftDraft[]>([]);
  /** The newest of the drafts that other forms have left. */
  readonly offered: ReadonlySignal<JsonObject | undefined> = computed(() => this.#left.value[0]?.data);
  readonly isOffered: ReadonlySignal<boolean> = computed(() => this.offered.value !== undefined);
  #stop: () => void = () => {};
  /** For the words of this form alone: another window may have the same record open. */
  readonly #store: MiniAppDraftStore;
  /** The record's id, or what stands for it. */
  #id: string | number;
  /** What the service has, as the form writes it. */
  #saved: JsonObject | undefined;
  /** The draft of another form whose record this one may have become. */
  #heeded: LeftDraft | undefined;
  #isOver = false;

  constructor(options: FormDraftOptions) {
    const { deps, firstSave, id, kind } = options;
    this.#options = options;
    this.#id = id;
    this.#store = new MiniAppDraftStore(deps, kind, newFormId(deps, id));
    if (firstSave) firstSave.onSending = () => void this.#writeNow();
  }

  /** There is something here that the service may not have. */
  get #isChanged(): boolean {
    const { firstSave, write } = this.#options;
    return firstSave?.unanswered !== undefined || !isSame(write(), this.#saved ?? {});
  }

  /** The form's words as a draft keeps them. */
  get #words(): JsonObject {
    const { firstSave, write } = this.#options;
    const unanswered = firstSave?.unanswered;
    return { ...this.#overSaved(write()), ...(unanswered && { unanswered }) };
  }

  /** Says over what words were typed, where that may change. */
  #overSaved(words: JsonObject): JsonObject {
    const isMerged = this.#options.merge && this.#store.version !== newRecord;
    return isMerged ? { over: this.#saved, ...words } : words;
  }

  /** What would stand in the form with this draft in it. */
  #withDraft({ unanswered: _, earlier: __, ...words }: JsonObject, now: JsonObject): JsonObject {
    const { merge } = this.#options;
    const { over, ...typed } = words;
    return merge && isJsonObject(over) ? merge(typed, over, now) : words;
  }

  /** Takes back the offer of drafts that would change nothing. */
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

  /** What other forms have left, as far as it still fits the record's version; a new record has none. */
  async stored(version?: string): Promise<readonly LeftDraft[]> {
    if (version !== undefined) this.#store.version = version;
    const { deps, kind } = this.#options;
    return this.#saved ? [] : readLeftDrafts(deps.secureStorage, kind, this.#id, this.#store.version);
  }

  /**
   * To be called whenever the form shows what the service has, `saved`. The first time, the stored drafts that
   * differ from it are offered. `typed` was sent without an answer, and has arrived.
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

  /** Runs by itself at each change. */
  keep(): void {
    if (this.#saved === undefined || this.#isOver) return;
    if (this.#isChanged) this.#store.saveSoon(this.#words);
    else void this.#store.clear();
  }

  /** The form is about to show something else: its words go on offer. */
  setAside(): void {
    const next = newFormId(this.#options.deps, this.#id);
    this.#left.value = [this.#store.leave(this.#words, next), ...this.#left.peek()];
  }

  restore(): void {
    const draft = this.#left.peek()[0];
    if (!draft) return;
    this.#left.value = this.#left.peek().slice(1);
    // The words in its way can be had back by the same button.
    if (this.#isChanged) this.setAside();
    const { earlier: _, unanswered, ...words } = draft.data;
    this.#options.firstSave?.restore(unanswered);
    this.#options.read(words);
    this.#dropKnown();
    this.keep();
    // Its words have a new place first: the app may end between the two, or the phone be full.
    void this.#store.flush().then((isWritten) => (isWritten ? this.#replace(draft) : undefined));
  }

  discard(): void {
    const [draft] = this.#left.peek();
    this.#drop((one) => one === draft);
    this.#dropKnown();
  }

  /** A form that was left may have been saved since: what it had left is no draft then. */
  async followSaves(): Promise<void> {
    const { secureStorage } = this.#options.deps;
    const left = this.#left.peek().map(({ key }) => readLeftDraft(secureStorage, key, this.#store.version));
    const there = await Promise.all(left);
    this.#left.value = this.#left
      .peek()
      .flatMap(({ key }) => there.find((draft) => draft?.key === key) ?? []);
  }

  /** A new record is about to go out. One that another form has sent may be the same, typed in anew. */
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

  /** The service has taken the form. What was typed since waits as a draft of that. */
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

  /** The record is no more: what was typed into it is for a new one, which begins with `begun`. */
  async startAnew(id: string | number, begun: JsonObject): Promise<void> {
    this.#saved = begun;
    await this.#moveTo(id, newRecord);
  }

  /** Other new records are for the next form: in this one they would go over what was saved. */
  #leaveToNext(begun: JsonObject, sent: JsonObject): void {
    const { firstSave, merge = (typed: JsonObject) => typed } = this.#options;
    this.#drop(({ data }) => isSame(merge(this.#withDraft(data, sent), begun, sent), sent));
    const rest = this.#left.peek().find((draft) => draft === this.#heeded);
    if (rest && firstSave?.found !== undefined) {
      // Whatever else was typed there belongs to the same record.
      const lost = asJsonMap(rest.data.unanswered);
      const unanswered = { ...lost, id: firstSave.found, added: lost.body };
      void this.#replace(rest, rewriteLeftDraft(rest, { ...rest.data, unanswered }));
    }
    this.#left.value = [];
  }

  /** What the user has just set anew is no longer offered as it was before. */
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

  /** The `rest` of a draft over what was `sent`. What contradicts that stays over what it was typed. */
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

  /** The form closes: its last words are written at once. */
  close(): void {
    this.#stop();
    this.#store.close();
  }
}
