import type { JsonObject } from '../../values/json.ts';

/** What keeps a form from being saved, and the field that it is about. */
export type Fault = readonly [message: string, field: unknown];

/** What was typed, joined with what was changed elsewhere. */
export interface JoinedRecord<Fields> {
  readonly fields: Fields;
  /** What the user has to look at before it may be saved. */
  readonly doubt?: Fault;
}

/** How the fields of a form stand in the service's records and in drafts, and how two states of them are merged. */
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
  /** The same for the form and the service, where the two changes may contradict each other. */
  readonly join: (typed: Fields, shown: Fields, now: Fields) => JoinedRecord<Fields>;
  /** The fields that `join` looks at together. */
  readonly joinedKeys: readonly (keyof Fields & string)[];
}

/** The same rules for what `write` has written: drafts are merged without their form. */
export const draftRules = <Fields>({ read, write, merge, join, joinedKeys }: RecordFormat<Fields>) => ({
  merge: (typed: JsonObject, over: JsonObject, now: JsonObject) =>
    write(merge(read(typed), read(over), read(now))),
  findTorn: (typed: JsonObject, over: JsonObject, now: JsonObject) =>
    join(read(typed), read(over), read(now)).doubt ? joinedKeys : [],
});
