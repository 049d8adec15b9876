import { computed, type Signal, signal } from '@preact/signals';
import { mayReplaceInput } from '../../state/form-state.ts';
import { hasChanges, mergeChanges } from '../../state/merge-changes.ts';
import type { SignedInClient } from '../../state/per-session.ts';
import { bring, type Edit, joinFields, saveEdit } from '../../state/saving/edit.ts';
import { noteListed } from '../../state/saving/seen-records.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import type { JsonObject, Written } from '../../values/json.ts';
import { tellLedgerChanged } from './ledger-news.ts';
import { sendChange } from './send-change.ts';

export const rowDeleted = '这一条已删除。填写的内容还在，保存会新建。';

interface RowFormOptions<Fields> {
  readonly client: SignedInClient;
  readonly kind: string;
  readonly recover: ErrorRecovery;
  /** What a new row begins with. */
  readonly empty: () => Fields;
}

/**
 * The form below a list, for adding and changing its rows. It shows what other phones change in the open row, and
 * asks before it drops what was typed. Each form brings its fields and its requests.
 */
export abstract class RowForm<
  Fields extends object,
  Row extends { readonly id?: number },
> extends ScreenState {
  readonly #options: RowFormOptions<Fields>;
  readonly #recover: ErrorRecovery;
  readonly #edit: Signal<Edit<Fields>>;
  /** As typed. */
  readonly fields = computed(() => this.#edit.value.words);
  /** `undefined` for a new row. */
  readonly editedId = computed(() => this.#edit.value.id);

  constructor(options: RowFormOptions<Fields>) {
    super();
    this.#options = options;
    this.#recover = recoverInForm(this, options.recover);
    const base = options.empty();
    this.#edit = signal({ base, words: base });
  }

  protected abstract read(row: Row): Fields;
  protected abstract write(fields: Fields): Written<Fields>;
  /** How the user knows a row, from what `write` gives; two rows may have the same name. */
  protected abstract nameOf(body: JsonObject): string;
  /** What is wrong with the input, as far as the app can tell before sending, and the field that it is about. */
  protected abstract findFault(fields: Fields, shown: Fields): readonly [string, unknown] | undefined;
  protected abstract fetchRows(): Promise<readonly Row[]>;
  /** Adds a row, or changes the one with that id; gives the id where the service tells it. */
  protected abstract saveRow(id: number | undefined, body: JsonObject): Promise<number | undefined>;

  override get isUnsaved(): boolean {
    const { base, words } = this.#edit.value;
    return hasChanges(words, base);
  }

  change<K extends keyof Fields>(key: K, value: Fields[K]): void {
    const edit = this.#edit.value;
    this.#edit.value = { ...edit, words: { ...edit.words, [key]: value } };
  }

  /** Shows a row, or an empty form for a new one, unless the user keeps what was typed. */
  async open(row?: Row): Promise<void> {
    if (row && row.id === this.editedId.peek()) return;
    // While a row is being saved it stays in the form: after a failure the user saves it again.
    if (!this.busy.peek() && (await mayReplaceInput(this))) this.#show(row);
  }

  clear(): void {
    this.#show(undefined);
  }

  #show(row: Row | undefined): void {
    if (this.busy.peek()) return;
    const words = row ? this.read(row) : this.#options.empty();
    this.#edit.value = { id: row?.id, base: words, words };
    this.showError('');
  }

  /** Brings the form in line with the list, which another phone may have changed, and with the day. */
  follow(rows: readonly Row[]): void {
    noteListed(this.#options.client, this.#options.kind, rows);
    if (this.busy.peek()) return;
    const edit = this.#edit.peek();
    const row = rows.find((one) => one.id === edit.id);
    if (row && edit.id !== undefined) this.#edit.value = bring(edit, this.read(row), joinFields).edit;
    else if (!this.isUnsaved) this.clear();
    else if (edit.id !== undefined) {
      // What was typed into the deleted row stays, as a new one.
      this.#edit.value = { base: this.#options.empty(), words: edit.words };
      this.showError(rowDeleted);
    }
  }

  /** Saves once. True when the service has it and the form is free for the next. */
  async save(): Promise<boolean> {
    const typed = this.#edit.peek();
    const fault = this.findFault(typed.words, typed.base);
    if (fault) {
      this.showError(...fault);
      return false;
    }
    const isDone = await this.run(async () => {
      await sendChange(this, this.#options.client, () => this.#send(typed));
      tellLedgerChanged();
    }, this.#recover);
    if (isDone) this.clear();
    return isDone;
  }

  #send(typed: Edit<Fields>): Promise<void> {
    const fetchList = async () =>
      (await this.fetchRows()).map((row) => ({ id: row.id ?? 0, fields: this.read(row) }));
    return saveEdit(typed, {
      ...this.#options,
      form: this,
      isForMany: true,
      join: joinFields,
      bodyOf: (fields) => this.write(fields),
      marksOf: (fields) => [this.nameOf(this.write(fields))],
      list: fetchList,
      read: async (id) => (await fetchList()).find((row) => row.id === id)?.fields,
      write: (id, fields) => this.saveRow(id, this.write(fields)),
      keep: (edit, shown) => {
        this.#edit.value = { ...edit, words: mergeChanges(this.#edit.peek().words, shown, edit.words) };
      },
    });
  }
}
