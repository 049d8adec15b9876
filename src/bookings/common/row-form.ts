import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { mayReplaceInput } from '../../state/form-state.ts';
import { hasChanges, mergeChanges } from '../../state/merge-changes.ts';
import type { SignedInClient } from '../../state/per-session.ts';
import { FirstSave } from '../../state/saving/first-save.ts';
import { saveChanges } from '../../state/saving/save-changes.ts';
import type { SavingPhone } from '../../state/saving/unanswered-saves.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import type { JsonObject } from '../../values/json.ts';
import { tellLedgerChanged } from './ledger-news.ts';
import { sendChange } from './send-change.ts';

interface RowFormOptions {
  readonly client: SignedInClient;
  readonly phone: SavingPhone;
  readonly kind: string;
  readonly recover: ErrorRecovery;
}

/**
 * The one form below a list, in which its rows are made and changed. It follows what other phones do to the row that
 * stands in it, and never gives up what was typed without a question. Each form brings its fields and its requests, and
 * is cleared once it stands.
 */
export abstract class RowForm<
  Fields extends object,
  Row extends { readonly id?: number },
> extends ScreenState {
  readonly #options: RowFormOptions;
  readonly #recover: ErrorRecovery;
  readonly #editedId = signal<number | undefined>(undefined);
  /** Nothing for a new row. */
  readonly editedId: ReadonlySignal<number | undefined> = this.#editedId;
  /** What the form held when it was opened. */
  #shown: Fields | undefined;
  readonly #firstSave: FirstSave<number | undefined>;

  constructor(options: RowFormOptions) {
    super();
    this.#options = options;
    this.#recover = recoverInForm(this, options.recover);
    this.#firstSave = new FirstSave<number | undefined>({
      ...options,
      form: this,
      isForMany: true,
      list: async () =>
        (await this.fetchRows()).map((row) => ({ id: row.id ?? 0, body: this.write(this.read(row)) })),
      nameOf: (body) => this.nameOf(body),
      add: (body) => this.saveRow(undefined, body),
      change: (id, body, sent, added = sent) => this.#change(id, body, added),
      idOf: (id) => id,
    });
  }

  /** As they were typed. */
  protected abstract get typed(): Fields;
  protected abstract fill(fields: Fields): void;
  /** What a new row begins with. */
  protected abstract get empty(): Fields;
  protected abstract read(row: Row): Fields;
  /** As the service takes them. */
  protected abstract write(fields: Fields): JsonObject;
  /** By what the user knows a row that `write` has written: another one may have the same. */
  protected abstract nameOf(body: JsonObject): string;
  /** What can be said before sending, and the field that it is about. */
  protected abstract findFault(fields: Fields, shown: Fields): readonly [string, unknown] | undefined;
  protected abstract fetchRows(): Promise<readonly Row[]>;
  /** Adds a row, or changes the one with that id; gives the id where the service tells it. */
  protected abstract saveRow(id: number | undefined, body: JsonObject): Promise<number | undefined>;

  override get isUnsaved(): boolean {
    return this.#shown !== undefined && hasChanges(this.typed, this.#shown);
  }

  /** Shows a row, or an empty form for a new one, unless the user keeps what was typed. */
  async open(row?: Row): Promise<void> {
    if (row && row.id === this.#editedId.peek()) return;
    // What is being saved stays: it may have to be saved once more.
    if (!this.busy.peek() && (await mayReplaceInput(this))) this.#show(row);
  }

  clear(): void {
    this.#show(undefined);
  }

  #show(row: Row | undefined): void {
    if (this.busy.peek()) return;
    this.#firstSave.forget();
    batch(() => {
      this.#editedId.value = row?.id;
      this.#fillAnew(row ? this.read(row) : this.empty);
      this.showError('');
    });
  }

  #fillAnew(fields: Fields): void {
    this.fill(fields);
    this.#shown = fields;
  }

  /** Brings the form in line with the list, which another phone may have changed, and with the day. */
  follow(rows: readonly Row[]): void {
    if (this.busy.peek()) return;
    const id = this.#editedId.peek();
    const row = rows.find((one) => one.id === id);
    if (id === undefined) {
      if (!this.isUnsaved) this.#fillAnew(this.empty);
    } else if (!row) this.#endShown();
    else {
      const [typed, shown, now] = [this.typed, this.#shown ?? this.empty, this.read(row)];
      this.fill(mergeChanges(typed, shown, now));
      this.#shown = now;
    }
  }

  /** The row was deleted. What was typed into it stays, as a new one. */
  #endShown(): void {
    if (!this.isUnsaved) {
      this.clear();
      return;
    }
    this.#editedId.value = undefined;
    this.#shown = this.empty;
    this.showError('这一条已删除。填写的内容还在，保存会新建。');
  }

  /** Saves once. True when the service has it and the form is free for the next. */
  async save(): Promise<boolean> {
    const { typed, empty } = this;
    const shown = this.#shown ?? empty;
    const fault = this.findFault(typed, shown);
    if (fault) {
      this.showError(...fault);
      return false;
    }
    const id = this.#editedId.peek();
    const body = this.write(typed);
    const isDone = await this.run(async () => {
      await sendChange(this, this.#options.client, () =>
        id === undefined
          ? this.#firstSave.send(body, this.write(empty))
          : this.#change(id, body, this.write(shown)),
      );
      tellLedgerChanged();
    }, this.#recover);
    if (isDone) this.clear();
    return isDone;
  }

  #change(id: number, typed: JsonObject, shown: JsonObject): Promise<number | undefined> {
    return saveChanges({
      client: this.#options.client,
      typed,
      shown,
      read: async () => {
        const now = (await this.fetchRows()).find((row) => row.id === id);
        return now && this.write(this.read(now));
      },
      write: (merged) => this.saveRow(id, merged),
    });
  }
}
