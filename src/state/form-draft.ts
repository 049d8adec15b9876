import { computed, effect, type ReadonlySignal, signal, untracked } from '@preact/signals';
import type { JsonObject } from '../net/api-error.ts';
import { isJsonObject } from '../net/json.ts';
import type { Lifecycle } from '../platform/dependencies.ts';
import type { SecureStorage } from '../platform/secure-storage.ts';
import { MiniAppDraftStore, newRecord } from './draft-store.ts';
import type { FirstSave } from './first-save.ts';

interface FormDraftOptions {
  readonly deps: { readonly secureStorage: SecureStorage; readonly lifecycle: Lifecycle };
  readonly kind: string;
  /** The record's id, or what stands for it while there is none. */
  readonly id: string | number;
  /** What stands in the form, always with the same keys in the same order. */
  readonly write: () => JsonObject;
  /** Fills the form with what was typed before. */
  readonly read: (draft: JsonObject) => void;
  /**
   * For records that may change while a draft waits: what stands in the form, with what was typed into the draft
   * `over` an earlier state of the record. Without it a draft takes the place of all that stands there.
   */
  readonly merge?: (draft: JsonObject, over: JsonObject) => JsonObject;
  /** Kept with the draft: whether the record may have arrived must outlive the app. */
  readonly firstSave?: Pick<FirstSave<unknown>, 'unanswered' | 'restore' | 'onSending'>;
}

/** The draft that was still on offer when this one was written. */
const earlierThan = (draft: JsonObject | undefined): JsonObject | undefined =>
  isJsonObject(draft?.earlier) ? draft.earlier : undefined;

/**
 * What the user typed into a form and did not save: kept at each change, offered when the form opens again,
 * and given up once the service has it. It starts keeping when `begin` has told what the service has.
 */
export class FormDraft {
  readonly #options: FormDraftOptions;
  readonly #offered = signal<JsonObject | undefined>(undefined);
  readonly offered: ReadonlySignal<JsonObject | undefined> = this.#offered;
  readonly isOffered: ReadonlySignal<boolean> = computed(() => this.#offered.value !== undefined);
  #stop: () => void = () => {};
  readonly #store: MiniAppDraftStore;
  /** What the service has, as the form writes it. */
  #saved: JsonObject | undefined;
  #isOver = false;

  constructor(options: FormDraftOptions) {
    this.#options = options;
    this.#store = new MiniAppDraftStore(options.deps, options.kind, options.id);
    if (options.firstSave) options.firstSave.onSending = () => void this.#writeNow();
  }

  get #text(): string {
    return JSON.stringify(this.#options.write());
  }

  get #isChanged(): boolean {
    return this.#text !== JSON.stringify(this.#saved);
  }

  /** The form's words as a draft keeps them. */
  get #words(): JsonObject {
    return this.#overSaved(this.#options.write());
  }

  /** Says over what words were typed, where that may change. */
  #overSaved(words: JsonObject): JsonObject {
    const isMerged = this.#options.merge && this.#store.version !== newRecord;
    return isMerged ? { over: this.#saved, ...words } : words;
  }

  get #draft(): JsonObject {
    const unanswered = this.#options.firstSave?.unanswered;
    // Who goes on typing has not answered yet whether the draft on offer may go.
    const earlier = this.#offered.peek();
    return { ...this.#words, ...(unanswered && { unanswered }), ...(earlier && { earlier }) };
  }

  /** What would stand in the form with this draft in it. */
  #withDraft({ unanswered: _, earlier: __, ...words }: JsonObject): JsonObject {
    const { merge } = this.#options;
    const { over, ...typed } = words;
    return merge && isJsonObject(over) ? merge(typed, over) : words;
  }

  /** A draft that would change nothing is none. */
  #dropKnown(): void {
    let draft = this.#offered.peek();
    while (draft && JSON.stringify(this.#withDraft(draft)) === this.#text) draft = earlierThan(draft);
    this.#offered.value = draft;
  }

  /** The stored draft, if it still fits the record's version; a new record has none. */
  stored(version?: string): Promise<JsonObject | undefined> {
    if (version !== undefined) this.#store.version = version;
    return this.#store.load();
  }

  /**
   * To be called once the form shows what the service has, `saved`. The first time, a stored draft that
   * differs from it is offered.
   */
  begin(saved: JsonObject, stored?: JsonObject): void {
    const isFirst = this.#saved === undefined;
    if (isFirst) {
      this.#stop = effect(() => {
        this.#options.write();
        untracked(() => this.keep());
      });
    }
    this.#saved = saved;
    if (isFirst) this.#offered.value = stored && this.#overSaved(stored);
    this.#dropKnown();
    if (!isFirst || (stored && !this.isOffered.peek())) this.keep();
  }

  /** Puts a draft on offer, before one that is there. */
  offer(draft: JsonObject): void {
    const earlier = this.#offered.peek();
    this.#offered.value = { ...draft, ...(earlier && { earlier }) };
    this.keep();
  }

  /** Runs by itself at each change. A draft that is still on offer stays behind newer words. */
  keep(): void {
    if (this.#saved === undefined || this.#isOver) return;
    const draft = this.#isChanged ? this.#draft : this.#offered.peek();
    if (draft) this.#store.saveSoon(draft);
    else void this.#store.clear();
  }

  restore(): void {
    const draft = this.#offered.peek();
    if (!draft) return;
    this.#options.firstSave?.restore(draft.unanswered);
    this.#offered.value = earlierThan(draft);
    const restored = this.#withDraft(draft);
    // The words in its way can be had back by the same button.
    if (this.#isChanged) this.offer(this.#words);
    this.#options.read(restored);
    this.#dropKnown();
    this.keep();
  }

  discard(): void {
    this.#offered.value = earlierThan(this.#offered.peek());
    this.#dropKnown();
    this.keep();
  }

  /** The form that stood here before may have been left while its save was under way: it is no draft then. */
  async followSaves(): Promise<void> {
    if (this.#offered.peek() && !(await this.#store.load())) this.#offered.value = undefined;
    this.keep();
  }

  async #writeNow(): Promise<void> {
    this.#store.saveSoon(this.#draft);
    await this.#store.flush();
  }

  /**
   * The service has taken the form as it was `sent`, as the record with this id and version. What was typed
   * since waits as a draft of that.
   */
  async settle(sent: JsonObject, id: string | number, version: string): Promise<void> {
    this.#offered.value = undefined;
    this.#saved = sent;
    await this.#store.moveTo(id, version);
    if (this.#isChanged) await this.#writeNow();
  }

  /** The record is deleted. */
  async end(): Promise<void> {
    this.#isOver = true;
    await this.#store.clear();
  }

  /** The form closes: its last words are written at once. */
  close(): void {
    this.#stop();
    this.#store.close();
  }
}
