import { computed, effect, type ReadonlySignal, signal, untracked } from '@preact/signals';
import type { AppDependencies } from '../platform/dependencies.ts';
import { asJsonMap, isJsonObject, type JsonObject, jsonIntOrNull } from '../values/json.ts';
import {
  type LeftDraft,
  MiniAppDraftStore,
  newFormId,
  readLeftDrafts,
  replaceLeftDraft,
  rewriteLeftDraft,
} from './draft-store.ts';
import { isSameValue } from './merge-rows.ts';
import { type Edit, type Fault, giveWay, isUnsaved, type Join, restore } from './saving/edit.ts';

/** What drafts need of the phone. */
export type DraftPhone = Pick<AppDependencies, 'clock' | 'lifecycle' | 'random' | 'secureStorage'>;

interface FormDraftOptions<Fields> {
  readonly deps: DraftPhone;
  readonly kind: string;
  /** The record's id, or a name under which the drafts of new records are stored. */
  readonly id: string | number;
  /** The same name, for a record that becomes a new one because it was deleted elsewhere. */
  readonly nameOfNew?: () => string;
  /** All fields: a stored edit lacks those that are `undefined`. */
  readonly empty: Fields;
  readonly join: Join<Fields>;
  /** The day that a new record is for. */
  readonly dayOf?: (fields: Fields) => string | undefined;
  /** The form's edit as it is now, read from signals. */
  readonly edit: () => Edit<Fields>;
  /** Puts the form's edit with a draft in it into the form. */
  readonly show: (edit: Edit<Fields>, doubt?: Fault) => void;
}

/** A stored draft that another form has left. */
interface LeftEdit<Fields> {
  readonly stored: LeftDraft;
  readonly edit: Edit<Fields>;
}

/**
 * Stores what the user typed into a form and did not save: at each change, until the service has it. The next form for
 * the same record offers it, until the user restores or discards it, whatever else is typed or saved.
 */
export class FormDraft<Fields extends object> {
  readonly #options: FormDraftOptions<Fields>;
  readonly #left = signal<readonly LeftEdit<Fields>[]>([]);
  /** The newest stored draft of other forms for this record. */
  readonly offered: ReadonlySignal<Edit<Fields> | undefined> = computed(() => this.#left.value[0]?.edit);
  /** For this form's own draft: another window may have the same record open, and stores another one. */
  readonly #store: MiniAppDraftStore;
  #id: string | number;
  #isFound = false;
  #stop: (() => void) | undefined;

  constructor(options: FormDraftOptions<Fields>) {
    this.#options = options;
    this.#id = options.id;
    this.#store = new MiniAppDraftStore(options.deps, options.kind, newFormId(options.deps, options.id));
  }

  /** False while the phone can't store what was typed: it would go with the form. */
  get isKept(): boolean {
    return this.#store.isWritten;
  }

  /**
   * Reads what other forms of this record have left. Later it only takes away what was saved or discarded elsewhere.
   */
  async find(): Promise<void> {
    const { deps, kind } = this.#options;
    const there = await readLeftDrafts(deps.secureStorage, kind, this.#id);
    if (this.#isFound) {
      this.#left.value = this.#left
        .peek()
        .filter(({ stored }) => there.some(({ key }) => key === stored.key));
      return;
    }
    this.#isFound = true;
    this.#left.value = there
      .filter(({ key }) => key !== this.#store.key)
      .map((stored) => ({ stored, edit: this.#read(stored.data) }));
    if (this.#stop) this.#review();
  }

  #read({ id, base, words, sent, known }: JsonObject): Edit<Fields> {
    const read = (fields: unknown): Fields => ({ ...this.#options.empty, ...asJsonMap(fields) });
    return {
      id: jsonIntOrNull(id),
      base: read(base),
      words: read(words),
      sent: isJsonObject(sent) ? read(sent) : undefined,
      known: Array.isArray(known) ? known : undefined,
    };
  }

  /** Call it once the form shows the record: from now on it stores what is typed, and offers what it has found. */
  begin(): void {
    if (this.#stop) return;
    this.#review();
    this.#stop = effect(() => {
      this.#options.edit();
      untracked(() => void this.#keep());
    });
  }

  /** Stores the form soon, or deletes its draft when nothing is unsaved. */
  async #keep(): Promise<void> {
    const edit = this.#options.edit();
    const isMoved = edit.id !== (typeof this.#id === 'string' ? undefined : this.#id);
    if (isMoved) this.#moveTo(edit.id);
    if (!isUnsaved(edit)) return this.#store.clear();
    this.#store.saveSoon({ ...edit });
    if (isMoved) await this.#store.flush();
  }

  /** A new record has got its id, or a deleted one has lost it. */
  #moveTo(id: number | undefined): void {
    const { deps, nameOfNew } = this.#options;
    if (id !== undefined) this.#dropTypedAgain();
    this.#id = id ?? nameOfNew?.() ?? this.#id;
    // Drafts of other records are left to the next form: restored here, they would overwrite this one.
    this.#left.value = [];
    void this.#store.moveTo(newFormId(deps, this.#id));
  }

  /** Deletes the drafts of new records that never went out and were typed by hand once more: the saved one has it all. */
  #dropTypedAgain(): void {
    const { dayOf, edit } = this.#options;
    const day = dayOf?.(edit().words);
    this.#left.value = this.#left
      .peek()
      .filter(({ edit: draft }) => !draft.sent && dayOf?.(draft.words) === day);
    this.#review();
  }

  /** Stores the form at once: its words go out now, or have got their reply. */
  async keepNow(): Promise<void> {
    const kept = this.#keep();
    const { id, base, sent } = this.#options.edit();
    if (sent && id !== undefined) this.#review({ base, words: sent });
    await Promise.all([kept, this.#store.flush()]);
  }

  /** Deletes the offered drafts that would change nothing in the form. The others give way to `newer` words. */
  #review(newer?: Edit<Fields>): void {
    const { edit, join } = this.#options;
    const form = edit();
    this.#left.value = this.#left.peek().flatMap((left) => {
      const draft = newer ? giveWay(left.edit, newer, join) : left.edit;
      const restored = restore(draft, form, join);
      const isNews = restored.doubt || restored.edit.sent !== form.sent;
      if (!isNews && isSameValue(restored.edit.words, form.words)) {
        void this.#replace(left.stored);
        return [];
      }
      if (!newer) return [left];
      const stored = rewriteLeftDraft(left.stored, { ...draft });
      void this.#replace(left.stored, stored);
      return [{ stored, edit: draft }];
    });
  }

  #replace(stored: LeftDraft, next?: LeftDraft): Promise<void> {
    return replaceLeftDraft(this.#options.deps.secureStorage, stored, next);
  }

  /** Call it before the form shows something else: what was typed is offered as a draft. */
  setAside(): void {
    const edit = this.#options.edit();
    const next = newFormId(this.#options.deps, this.#id);
    this.#left.value = [{ stored: this.#store.leave({ ...edit }, next), edit }, ...this.#left.peek()];
  }

  restore(): void {
    const [draft, ...rest] = this.#left.peek();
    if (!draft) return;
    this.#left.value = rest;
    const form = this.#options.edit();
    // What the draft replaces is offered in turn, by the same button.
    if (isUnsaved(form)) this.setAside();
    const { edit, doubt } = restore(draft.edit, form, this.#options.join);
    this.#options.show(edit, doubt);
    this.#review();
    // The old draft is deleted only once its fields are stored as this form's: the phone may be full.
    void this.#store.flush().then((isWritten) => (isWritten ? this.#replace(draft.stored) : undefined));
  }

  discard(): void {
    const [draft, ...rest] = this.#left.peek();
    this.#left.value = rest;
    if (draft) void this.#replace(draft.stored);
  }

  /** The record is deleted. */
  async end(): Promise<void> {
    this.#stop?.();
    await Promise.all([this.#store.clear(), ...this.#left.peek().map(({ stored }) => this.#replace(stored))]);
  }

  /** Call it when the form closes: what was typed last is written at once. */
  close(): void {
    this.#stop?.();
    this.#store.close();
  }
}
