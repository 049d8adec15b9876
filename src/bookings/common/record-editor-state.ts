import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { LeftDraft } from '../../state/draft-store.ts';
import { FormDraft } from '../../state/form-draft.ts';
import { generalFailure } from '../../state/page-state.ts';
import { FirstSave } from '../../state/saving/first-save.ts';
import { noteSave, savesEnded } from '../../state/saving/saves-under-way.ts';
import { handleMiniAppApiError, recoverInForm } from '../../state/screen-recovery.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { dayKeyYmd } from '../../values/days.ts';
import { isJsonObject, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import type { LedgerScope } from '../frame/ledger-page-state.ts';
import { onLedgerChanged, tellLedgerChanged } from './ledger-news.ts';
import { loadAgainLater } from './load-again.ts';
import { RecordChanges } from './record-changes.ts';
import { type EditedRecord, RecordForm } from './record-form.ts';
import { draftRules, type Fault, type JoinedRecord, type RecordFormat } from './record-format.ts';
import { sendChange } from './send-change.ts';

/**
 * The life of a form for one record of the ledger, which the service takes as a whole. It loads around what is typed,
 * follows what is saved elsewhere, keeps a draft, and saves and deletes.
 */
export abstract class RecordEditorState<Fields extends object> extends RecordForm<Fields> {
  readonly #app: LedgerScope;
  readonly #edited: EditedRecord<Fields>;
  readonly #format: RecordFormat<Fields>;
  readonly #recover: ErrorRecovery;
  readonly #id: Signal<number | undefined>;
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
  /** What the form held when the record was last loaded or saved. */
  #shown: Fields | undefined;
  readonly #firstSave: FirstSave<JsonObject>;
  readonly #draft: FormDraft;
  readonly #changes: RecordChanges<Fields>;
  /** A new record whose reply was lost, as it was on the service when the user was asked to check it. */
  #seen: { readonly id: number; readonly fields: Fields } | undefined;
  /** Why the last save was not sent. */
  #doubt: Fault | undefined;
  /**
   * After a request under way the record has to be loaded again: the ledger changed meanwhile, perhaps by this request,
   * or the reply left out the record.
   */
  #isOutdated = false;

  constructor(app: LedgerScope, edited: EditedRecord<Fields>) {
    super();
    this.#app = app;
    this.#edited = edited;
    const { format } = edited;
    this.#format = format;
    this.#changes = new RecordChanges(app.api, format);
    this.#recover = handleMiniAppApiError(app);
    this.#id = signal(edited.id);
    this.#firstSave = new FirstSave({
      client: app.api,
      form: this,
      kind: edited.kind,
      list: (body) => this.listRecords(body),
      elsewhere: {
        mayHave: (body) => this.hasNamesake(body),
        list: (body, signal) => this.listNamesakes(body, signal),
      },
      nameOf: (body) => format.nameOf(format.read(body)),
      add: (body) => this.#saveBody(undefined, body),
      change: async (id, body, _sent, added) => {
        if (!added) return this.#saveBody(id, body);
        const save = (merged: Fields) => this.#saveBody(id, format.bodyOf(merged));
        const shown = this.#seen?.id === id ? this.#seen.fields : format.read(added);
        return this.#saveOverNow(id, format.read(body), shown, save);
      },
      idOf: (record) => jsonIntOrNull(record[edited.idKey]),
    });
    this.#draft = new FormDraft({
      deps: app.deps,
      ...edited.draft,
      ...draftRules(format),
      write: () => format.write(this.fields),
      read: (draft) => this.#putIn(draft),
      firstSave: this.#firstSave,
    });
    this.register(() => this.#draft.close());
    this.register(onLedgerChanged(() => void this.follow(), this));
  }

  /** Nothing while the record is new. */
  protected get id(): number | undefined {
    return this.#id.value;
  }

  get isNew(): boolean {
    return this.id === undefined;
  }

  get offersDraft(): boolean {
    return this.#draft.isOffered.value;
  }

  /** The name of the record in the offered draft; may be empty. */
  get draftName(): string {
    const draft = this.#draft.offered.value;
    return draft ? this.#format.nameOf(this.#format.read(draft)) : '';
  }

  protected get today(): string {
    return dayKeyYmd(this.#app.deps.clock.now());
  }

  async load(): Promise<void> {
    try {
      const loaded = await this.newest('record', async (signal) => {
        const id = this.#id.peek();
        await savesEnded(this.#app.api, this.#edited.kind, [id]);
        const record = await this.fetchShown(id, signal);
        const drafts = await this.#draft.stored(
          id === undefined ? undefined : textOrEmpty(record.updated_at),
        );
        return { record, drafts };
      });
      if (loaded) this.#show(loaded.record, loaded.drafts);
    } catch (error) {
      const isFirst = this.#loadError.value === '' && !this.#isReady.value;
      if (error instanceof ApiError && error.isGone && this.#isReady.peek()) await this.#endShown();
      this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      if (!(error instanceof ApiError)) throw error;
      loadAgainLater(error, () => void this.load(), this.closed);
      if (isFirst || error.isSessionEnded) await this.#recover(error);
    }
  }

  /** The record was deleted elsewhere. What was typed stays, for a new one; otherwise only the error shows. */
  async #endShown(): Promise<void> {
    const typed = JSON.stringify(this.#format.write(this.fields));
    if (typed === JSON.stringify(this.#shown && this.#format.write(this.#shown))) {
      this.#isReady.value = false;
      return;
    }
    const begun = this.#format.read({});
    batch(() => {
      this.#id.value = undefined;
      this.#saved.value = {};
      this.accept({});
    });
    this.#shown = begun;
    this.#changes.forget();
    this.showError('已在别处删除。填写的内容还在，保存会新建。');
    await this.#draft.startAnew(this.idOfNewDraft, this.#format.write(begun));
  }

  /** Shows the loaded record, with what was typed since it was last shown. */
  #show(record: JsonObject, drafts: readonly LeftDraft[]): void {
    // What a new record began with stays as it is: no other phone can change it.
    const now = (this.#id.peek() === undefined && this.#shown) || this.#format.read(record);
    const arrived = this.#shown && this.#changes.arrivedIn(now, this.#shown);
    const { fields, doubt }: JoinedRecord<Fields> = this.#shown
      ? this.#format.join(this.fields, arrived ?? this.#shown, now)
      : { fields: now };
    batch(() => {
      this.#loadError.value = '';
      this.#saved.value = record;
      this.accept(record);
      this.fill(fields, now);
    });
    this.#shown = now;
    this.#draft.begin(this.#format.write(now), drafts, arrived && this.#format.write(arrived));
    this.#isReady.value = true;
    if (doubt) this.showError(...doubt);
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
    if (this.#id.peek() === undefined) await this.#draft.followSaves();
    await this.load();
  }

  restoreDraft(): void {
    this.#draft.restore();
  }

  /** Puts a draft into the form. With `over`, the record that it was typed into, it is merged. */
  #putIn({ over, ...draft }: JsonObject): void {
    const typed = this.#format.read(draft);
    const { fields, doubt }: JoinedRecord<Fields> = isJsonObject(over)
      ? this.#format.join(typed, this.#format.read(over), this.fields)
      : { fields: typed };
    this.fill(fields);
    if (doubt) this.showError(...doubt);
  }

  discardDraft(): void {
    this.#draft.discard();
  }

  /** Saves what stands in the form, once. True when the service has it and the form is still shown. */
  protected async saveForm(): Promise<boolean> {
    if (this.busy.peek()) return false;
    const typed = this.fields;
    const fault = this.findFault(typed);
    if (fault) {
      this.showError(...fault);
      return false;
    }
    // Breaks off a load under way, which begins again after the save: it would change `#shown`, with which the typed
    // words are compared.
    this.#isOutdated ||= this.isUnderWay('record');
    void this.newest('record', async () => undefined);
    this.#doing.value = 'saving';
    const id = this.#id.peek();
    const saving = this.run(
      () => sendChange(this, this.#app.api, () => this.#send(id, typed)),
      recoverInForm(this, this.#recover),
    );
    noteSave(this.#app.api, this.#edited.kind, id, saving);
    const isSaved = await saving;
    if (this.#doubt) this.showError(...this.#doubt);
    this.#doubt = undefined;
    // Loads what was missed during the save, for example the record itself where only the reply was lost.
    if (this.#isOutdated) void this.follow();
    return isSaved;
  }

  async #send(id: number | undefined, typed: Fields): Promise<void> {
    if (id === undefined) {
      this.#draft.heedLeft(
        (draft) => this.#format.nameOf(this.#format.read(draft)) === this.#format.nameOf(typed),
      );
      // The draft also keeps whether the record may have arrived without a reply.
      const record = await this.#firstSave.send(this.#format.bodyOf(typed)).finally(() => this.#draft.keep());
      return this.#settle(record, typed, typed);
    }
    await this.#saveOverNow(id, typed, this.#shown ?? typed, async (merged) =>
      this.#settle(await this.#saveBody(id, this.#format.bodyOf(merged)), typed, merged),
    );
  }

  /** Gives the saved record. Where the reply leaves it out, that is what was sent, until the record has been read. */
  async #saveBody(id: number | undefined, body: JsonObject): Promise<JsonObject> {
    const record = await this.saveRecord(id, body);
    if (record) return record;
    this.#isOutdated = true;
    return { ...body, [this.#edited.idKey]: id };
  }

  /** Another phone may have changed the record since it was `shown` here. */
  #saveOverNow<Saved>(
    id: number,
    typed: Fields,
    shown: Fields,
    write: (merged: Fields) => Promise<Saved>,
  ): Promise<Saved> {
    return this.#changes.save({
      typed,
      shown,
      read: async () => this.#format.read(await this.fetchRecord(id)),
      // Nothing is saved before the user has seen the record as it is `now`, with the other typed words in it.
      refuse: (doubt, merged, now) => {
        const fields = this.#format.merge(this.fields, typed, merged);
        if (this.isNew) this.#seen = { id, fields: now };
        if (this.isShown && this.isNew) this.fill(fields);
        else if (this.isShown) {
          this.fill(fields, now);
          this.#shown = now;
          this.#draft.begin(this.#format.write(now));
        }
        this.#doubt = doubt;
        throw new ApiError(0, 'arrived', doubt[0]);
      },
      write,
    });
  }

  /** The record is saved. What was typed during the save stays, as a draft over the saved record. */
  async #settle(record: JsonObject, typed: Fields, sent: Fields): Promise<void> {
    const known = this.#id.peek();
    const id = known ?? jsonIntOrNull(record[this.#edited.idKey]);
    const { fields, doubt } = this.#format.join(this.fields, typed, sent);
    batch(() => {
      this.#id.value = id;
      this.#saved.value = { ...this.#saved.value, ...record };
      if (known === undefined) this.accept(record);
      this.fill(fields, sent);
    });
    if (doubt) this.showError(...doubt);
    this.#shown = sent;
    const version = textOrEmpty(record.updated_at);
    await this.#draft.settle({
      sent: this.#format.write(sent),
      typed: this.#format.write(typed),
      id: id ?? 0,
      version,
    });
    tellLedgerChanged(this);
  }

  /** True when the record is gone and the form is still shown. */
  protected async deleteForm(): Promise<boolean> {
    const id = this.#id.peek();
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
