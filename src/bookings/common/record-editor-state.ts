import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { FormDraft } from '../../state/form-draft.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import { generalFailure } from '../../state/page-state.ts';
import { bring, type Edit, type Fault, type RecordRules, saveEdit } from '../../state/saving/edit.ts';
import { isBeingSaved, noteSave, savesEnded } from '../../state/saving/saves-under-way.ts';
import { handleMiniAppApiError, recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { dayKeyYmd } from '../../values/days.ts';
import { type JsonObject, jsonIntOr, jsonIntOrNull } from '../../values/json.ts';
import type { LedgerScope } from '../frame/ledger-page-state.ts';
import { joinParts } from './join-parts.ts';
import { onLedgerChanged, tellLedgerChanged } from './ledger-news.ts';
import { loadAgainLater } from './load-again.ts';
import { sendChange } from './send-change.ts';

/** How the fields of a form are read, written and merged. */
export interface RecordFormat<Fields> extends RecordRules<Fields> {
  readonly read: (record: JsonObject) => Fields;
  /** The fields with one text for all that mean the same: only what means something else is kept as a draft. */
  readonly plain?: (fields: Fields) => Fields;
}

/** The record that a form is opened for. */
export interface EditedRecord<Fields> {
  readonly kind: 'order' | 'event';
  /** The key of the record's id in replies. */
  readonly idKey: string;
  /** A new record has none until it is saved. */
  readonly id: number | undefined;
  readonly draft: { readonly kind: string; readonly id: string | number };
  readonly format: RecordFormat<Fields>;
}

/**
 * The form for one record of the ledger: it loads around what is typed, follows what is saved elsewhere, keeps a draft,
 * saves and deletes. Each form brings its fields and its requests.
 */
export abstract class RecordEditorState<Fields extends object> extends ScreenState {
  readonly #app: LedgerScope;
  readonly #record: EditedRecord<Fields>;
  readonly #recover: ErrorRecovery;
  /** What the words in the form were typed into. */
  readonly #ground: Signal<Omit<Edit<Fields>, 'words'>>;
  readonly #draft: FormDraft<Fields>;
  readonly #saved = signal<JsonObject>({});
  /** The record as the service last sent it. */
  protected readonly saved: ReadonlySignal<JsonObject> = this.#saved;
  readonly #isReady = signal(false);
  readonly isReady: ReadonlySignal<boolean> = this.#isReady;
  readonly #loadError = signal('');
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #doing = signal<'saving' | 'deleting'>('saving');
  /** What the service is asked to do just now. */
  readonly doing = computed(() => (this.busy.value ? this.#doing.value : undefined));
  /**
   * After a request under way the record has to be loaded again: the ledger changed meanwhile, perhaps by this request,
   * or the reply left out the record.
   */
  #isOutdated = false;

  constructor(app: LedgerScope, record: EditedRecord<Fields>) {
    super();
    this.#app = app;
    this.#record = record;
    this.#recover = handleMiniAppApiError(app);
    const { draft, format, id } = record;
    const empty = format.read({});
    this.#ground = signal({ id, base: empty });
    this.#draft = new FormDraft({
      deps: app.deps,
      ...draft,
      empty,
      join: format.join,
      dayOf: (fields) => format.marksOf(fields)[1],
      nameOfNew: () => this.nameOfNewDraft,
      edit: () => {
        const { base, words, ...edit } = this.#edit;
        const { plain = (fields) => fields } = format;
        return { ...edit, base: plain(base), words: plain(words) };
      },
      show: ({ words, ...ground }, doubt) => {
        const isOther = ground.id !== this.id;
        batch(() => {
          this.#ground.value = ground;
          this.fill(words);
        });
        if (doubt) this.showError(...doubt);
        // What stands beside the fields, such as images.
        if (isOther) void this.follow();
      },
    });
    this.register(() => this.#draft.close());
    this.register(onLedgerChanged(() => void this.follow(), this));
  }

  /** What stands in the form. */
  protected abstract get fields(): Fields;
  /** Puts a draft into the form; or the record, with `saved` as the service has it. */
  protected abstract fill(fields: Fields, saved?: Fields): void;
  /** Where the draft belongs once the record was deleted elsewhere: what was typed is for a new one then. */
  protected abstract get nameOfNewDraft(): string;
  /** What is wrong with the input, as far as the app can tell before sending. */
  protected abstract findFault(fields: Fields): Fault | undefined;

  /** Loads the record, and whatever else the form needs; without an id what a new one starts with. */
  protected abstract fetchShown(id: number | undefined, signal: AbortSignal): Promise<JsonObject>;
  /** Updates what is shown beside the fields, such as images. */
  protected accept(_record: JsonObject): void {}
  protected abstract fetchRecord(id: number): Promise<JsonObject>;
  /** Loads the list in which a new record with these fields stands. */
  protected abstract fetchList(fields: Fields): Promise<readonly JsonObject[]>;
  /** Gives the saved record; `undefined` when the reply leaves it out. */
  protected abstract saveRecord(id: number | undefined, body: JsonObject): Promise<JsonObject | undefined>;
  protected abstract deleteRecord(id: number): Promise<unknown>;

  /** Nothing while the record is new. */
  protected get id(): number | undefined {
    return this.#ground.value.id;
  }

  get isNew(): boolean {
    return this.id === undefined;
  }

  override get isUnsaved(): boolean {
    return !this.#draft.isKept;
  }

  get offersDraft(): boolean {
    return this.#draft.offered.value !== undefined;
  }

  /** The name of the record in the offered draft; may be empty. */
  get draftName(): string {
    const draft = this.#draft.offered.value;
    return draft ? joinParts(...this.#record.format.marksOf(draft.words)) : '';
  }

  protected get today(): string {
    return dayKeyYmd(this.#app.deps.clock.now());
  }

  get #edit(): Edit<Fields> {
    return { ...this.#ground.value, words: this.fields };
  }

  /** Shows the edit, with what was typed since the form held `shown`. */
  #show({ words, ...ground }: Edit<Fields>, shown = this.fields): void {
    const { fields, doubt } = this.#record.format.join(this.fields, shown, words);
    batch(() => {
      this.#ground.value = ground;
      this.fill(fields, ground.base);
    });
    if (doubt) this.showError(...doubt);
  }

  async load(): Promise<void> {
    const isFirst = !this.#isReady.peek();
    try {
      const loaded = await this.newest('record', async (signal) => {
        const { id } = this.#ground.peek();
        const { api } = this.#app;
        const { kind } = this.#record;
        // On a bad line a new one may go out for long: the next can be typed meanwhile. Drafts are offered after that.
        const isNext = isFirst && id === undefined && isBeingSaved(api, kind, id);
        if (!isNext) await savesEnded(api, kind, [id]);
        const [record] = await Promise.all([this.fetchShown(id, signal), isNext || this.#draft.find()]);
        return record;
      });
      if (!loaded) return;
      this.#accept(loaded, isFirst);
      this.#draft.begin();
      this.#isReady.value = true;
    } catch (error) {
      const isNews = this.#loadError.value === '' && isFirst;
      if (error instanceof ApiError && error.isGone && !isFirst) this.#endShown();
      this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      loadAgainLater(error, () => void this.load(), this.closed);
      if (isNews) await this.#recover(error);
    }
  }

  /** Shows the loaded record, with what was typed since it was last shown. */
  #accept(record: JsonObject, isFirst: boolean): void {
    const { join, read } = this.#record.format;
    const [typed, now] = [this.#edit, read(record)];
    let edit = typed;
    let doubt: Fault | undefined;
    if (isFirst) edit = { id: typed.id, base: now, words: now };
    // What a new record began with stays as it is: no other phone can change it.
    else if (typed.id !== undefined) ({ edit, doubt } = bring(typed, now, join));
    batch(() => {
      this.#loadError.value = '';
      this.#saved.value = record;
      this.accept(record);
      this.#show(edit);
    });
    if (doubt) this.showError(...doubt);
  }

  /** The record was deleted elsewhere. What was typed stays, for a new one; otherwise only the error shows. */
  #endShown(): void {
    const { base, words } = this.#edit;
    if (isSameValue(words, base)) {
      this.#isReady.value = false;
      return;
    }
    batch(() => {
      this.#ground.value = { base: this.#record.format.read({}) };
      this.#saved.value = {};
      this.accept({});
    });
    this.showError('已在别处删除。填写的内容还在，保存会新建。');
  }

  /**
   * The user comes back, or something was saved elsewhere, perhaps by an earlier form that was left while it
   * saved. The record loads again, and what was typed stays; an offered draft may have been saved meanwhile.
   */
  async follow(): Promise<void> {
    this.#isOutdated = this.busy.peek();
    // A failure may have led the user to another page, such as the agreements. By now this is settled.
    if (this.#loadError.peek() && !this.#isReady.peek()) return this.load();
    if (!this.#isReady.peek() || this.#isOutdated || !this.isShown) return;
    await this.load();
  }

  restoreDraft(): void {
    // The record that goes out would lack the draft's words; a new one would be saved over it.
    if (!this.busy.peek()) this.#draft.restore();
  }

  discardDraft(): void {
    this.#draft.discard();
  }

  /** Saves what stands in the form, once. True when the service has it and the form is still shown. */
  protected async saveForm(): Promise<boolean> {
    if (this.busy.peek()) return false;
    const typed = this.#edit;
    const fault = this.findFault(typed.words);
    if (fault) {
      this.showError(...fault);
      return false;
    }
    // Breaks off a load under way, which begins again after the save: it would bring the record as it was before.
    this.#isOutdated ||= this.isUnderWay('record');
    void this.newest('record', async () => undefined);
    this.#doing.value = 'saving';
    const saving = this.run(
      () => sendChange(this, this.#app.api, () => this.#send(typed)),
      recoverInForm(this, this.#recover),
    );
    noteSave(this.#app.api, this.#record.kind, typed.id, saving);
    const isSaved = await saving;
    // Loads what was missed during the save, for example the record itself where only the reply was lost.
    if (this.#isOutdated) void this.follow();
    return isSaved;
  }

  async #send(typed: Edit<Fields>): Promise<void> {
    const { format, idKey, kind } = this.#record;
    let stored: Promise<void> | undefined;
    await saveEdit(typed, {
      ...format,
      client: this.#app.api,
      kind,
      form: this,
      keep: (edit, shown) => {
        this.#show(edit, shown);
        stored = this.#draft.keepNow();
      },
      list: async (sent) =>
        (await this.fetchList(sent)).map((record) => ({
          id: jsonIntOr(record[idKey], 0),
          // What the list leaves out, such as a note, counts as it was sent.
          fields: format.read({ ...format.bodyOf(sent), ...record }),
        })),
      read: async (id) => format.read(await this.fetchRecord(id)),
      write: async (id, words) => {
        const body = format.bodyOf(words);
        const reply = await this.saveRecord(id, body);
        // What was sent shows until the record has been read.
        if (!reply) this.#isOutdated = true;
        const record = reply ?? { ...body, [idKey]: id };
        this.#saved.value = { ...this.#saved.peek(), ...record };
        if (typed.id === undefined) this.accept(record);
        return jsonIntOrNull(record[idKey]);
      },
    });
    await stored;
    tellLedgerChanged(this);
  }

  /** True when the record is gone and the form is still shown. */
  protected async deleteForm(): Promise<boolean> {
    const id = this.#ground.peek().id;
    if (id === undefined || this.busy.peek()) return false;
    this.#doing.value = 'deleting';
    return this.run(
      async () => {
        await sendChange(this, this.#app.api, () => this.deleteRecord(id));
        await this.#draft.end();
        tellLedgerChanged(this);
      },
      recoverInForm(this, this.#recover),
    );
  }
}
