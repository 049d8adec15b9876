import type { ListedRecord } from '../../state/saving/first-save.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { JsonObject } from '../../values/json.ts';
import type { Fault, RecordFormat } from './record-format.ts';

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

/** What a form for one record of the ledger brings itself: its fields and its requests. */
export abstract class RecordForm<Fields extends object> extends ScreenState {
  /** What stands in the form. */
  protected abstract get fields(): Fields;
  /** Puts a draft into the form; or the record, with `saved` as the service has it. */
  protected abstract fill(fields: Fields, saved?: Fields): void;
  /** The id for the draft once the record was deleted elsewhere: what was typed is for a new one then. */
  protected abstract get idOfNewDraft(): string;
  /** What is wrong with the input, as far as the app can tell before sending. */
  protected abstract findFault(fields: Fields): Fault | undefined;

  /** Loads the record, and whatever else the form needs; without an id what a new one starts with. */
  protected abstract fetchShown(id: number | undefined, signal: AbortSignal): Promise<JsonObject>;
  /** Updates what is shown beside the fields, such as images. */
  protected accept(_record: JsonObject): void {}
  protected abstract fetchRecord(id: number): Promise<JsonObject>;
  /** Loads the list that a new record will be in, to find one whose reply was lost. */
  protected abstract listRecords(body: JsonObject): Promise<readonly ListedRecord[]>;
  /** Whether any list may have a record of that name: another phone may have moved the lost one. */
  protected hasNamesake(_body: JsonObject): Promise<boolean> {
    return Promise.resolve(false);
  }
  /** The records of that name in other lists. */
  protected listNamesakes(_body: JsonObject, _signal?: AbortSignal): Promise<readonly ListedRecord[]> {
    return Promise.resolve([]);
  }
  /** Gives the saved record; `undefined` when the reply leaves it out. */
  protected abstract saveRecord(id: number | undefined, body: JsonObject): Promise<JsonObject | undefined>;
  protected abstract deleteRecord(id: number): Promise<unknown>;
}
