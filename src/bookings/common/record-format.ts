import type { JsonObject } from '../../values/json.ts';

/** What keeps a form from being saved, and the field that it is about. */
export type Fault = readonly [message: string, field: unknown];

/** Asks the user to look at these parts of the record, which another phone has changed too. */
export const changedElsewhere = (parts: readonly string[], field: unknown): Fault => [
  `${parts.join('和')}刚在别处改过，还没有保存，请核对。`,
  field,
];

/** What was typed, merged with what another phone has changed. */
export interface JoinedRecord<Fields> {
  readonly fields: Fields;
  /** What the user has to look at before it may be saved. */
  readonly doubt?: Fault;
  /** The fields that the `doubt` is about. */
  readonly torn?: readonly (keyof Fields & string)[];
}

/** How the fields of a form are read from records and drafts, written, and merged. */
export interface RecordFormat<Fields> {
  /** Reads a record of the service, or what `write` has written. */
  readonly read: (record: JsonObject) => Fields;
  /** As a draft keeps the fields, always in the same order. */
  readonly write: (fields: Fields) => JsonObject;
  /** As the service takes them. */
  readonly bodyOf: (fields: Fields) => JsonObject;
  /** How the user knows the record; empty without a name. */
  readonly nameOf: (fields: Fields) => string;
  /** What was typed into the record that was `shown`, over the record as it is `now`. */
  readonly merge: (typed: Fields, shown: Fields, now: Fields) => Fields;
  /** The same, but with a `doubt` where the two changes contradict each other. */
  readonly join: (typed: Fields, shown: Fields, now: Fields) => JoinedRecord<Fields>;
}

/** The same rules for drafts, which are merged as `write` has written them. */
export const draftRules = <Fields>({ read, write, merge, join }: RecordFormat<Fields>) => ({
  merge: (typed: JsonObject, over: JsonObject, now: JsonObject) =>
    write(merge(read(typed), read(over), read(now))),
  findTorn: (typed: JsonObject, over: JsonObject, now: JsonObject) =>
    join(read(typed), read(over), read(now)).torn ?? [],
});
