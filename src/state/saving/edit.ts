import { ApiError, fateOf } from '../../net/api-error.ts';
import { showTwoWayDialog } from '../../ui/layers/dialogs.tsx';
import type { JsonObject } from '../../values/json.ts';
import { mergeChanges, pick } from '../merge-changes.ts';
import { isSameValue } from '../merge-rows.ts';
import type { SignedInClient } from '../per-session.ts';
import type { ScreenState } from '../screen-state.ts';
import { seenRecords } from './seen-records.ts';

/**
 * What somebody has typed into a form, from the first letter until the service has it. Forms of orders, events and plans
 * store it as their draft at each change: so it outlives the form, the app, a lost network and a sign-out. The next form
 * of the record offers it, until it is saved or discarded.
 */
export interface Edit<Fields> {
  /** A new record has none until the service has told it. One that is deleted elsewhere loses it, and is new again. */
  readonly id?: number;
  /** The record as it was when the words were typed into it. */
  readonly base: Fields;
  readonly words: Fields;
  /** What went out last, as long as no reply tells whether it arrived. */
  readonly sent?: Fields;
  /** The records that the app knew when a new one went out: it is none of them. */
  readonly known?: readonly number[];
}

/** Whether the service may lack something of it. */
export const isUnsaved = <Fields>({ base, sent, words }: Edit<Fields>): boolean =>
  sent !== undefined || !isSameValue(words, base);

/**
 * Saves what was typed, as the service takes it: the whole record. A new one is sent at once. Only when a former try got
 * no reply, the app first looks whether it arrived, and then changes that one. A record that exists is read anew, as
 * another phone or window may have changed it: what was typed goes over it, and the user is asked where the two
 * contradict each other. A second tap does nothing while the form is busy with the first.
 */
export async function saveEdit<Fields extends object>(
  typed: Edit<Fields>,
  record: SavedRecord<Fields>,
): Promise<void> {
  const { client, join, keep, kind, read, write } = record;
  const { session } = client.tokens;
  const seen = seenRecords(client, kind);
  let edit = typed;
  let doubt: Fault | undefined;
  if (edit.id === undefined && edit.sent) {
    const id = await findLost(edit, edit.sent, record);
    // The service has added it as it was sent.
    edit = { id, base: id === undefined ? edit.base : edit.sent, words: edit.words };
  }
  if (edit.id !== undefined) ({ edit, doubt } = bring(edit, (await read(edit.id)) ?? edit.base, join));
  // Another user may have signed in since: the record is not theirs.
  session.throwIfOver();
  if (doubt) {
    keep(edit, typed.words);
    throw new ApiError(0, 'arrived', doubt[0], { field: doubt[1] });
  }
  const { id, words } = edit;
  // Before it goes out: the app may be closed at any time.
  const known = id === undefined ? [...seen.listed, ...seen.answered] : undefined;
  keep({ ...edit, sent: words, ...(known && { known }) }, typed.words);
  let told: number | undefined;
  try {
    told = await write(id, words);
  } catch (error) {
    if (fateOf(error) !== 'unknown') keep(edit, words);
    throw error;
  }
  const savedId = id ?? told;
  if (typed.id === undefined && savedId !== undefined) seen.answered.add(savedId);
  keep({ id: savedId, base: words, words }, words);
}

/** The id of a new record that was sent without a reply; `undefined` when it has never arrived. */
async function findLost<Fields extends object>(
  { base, known = [], words }: Edit<Fields>,
  sent: Fields,
  { bodyOf, client, form, isForMany, join, kind, list, marksOf }: SavedRecord<Fields>,
): Promise<number | undefined> {
  const { answered, listed } = seenRecords(client, kind);
  const isSame = (one: Fields, other: Fields) => isSameValue(bodyOf(one), bodyOf(other));
  const nameOf = (fields: Fields) => marksOf(fields).filter(Boolean).join(' · ');
  const [name] = marksOf(sent);
  const hasSameMarks = (fields: Fields) => nameOf(fields) === nameOf(sent);
  // Its day may have been corrected since. On other days a client may also have earlier orders, in no list yet.
  const isCorrected = ({ id, fields }: ListedRecord<Fields>) =>
    name && marksOf(fields)[0] === name && id > Math.max(0, ...known);
  // The newest comes first: it is the likeliest.
  const since = (await list(sent)).filter(({ id }) => !known.includes(id)).sort((a, b) => b.id - a.id);
  const alike = since
    .filter(({ id }) => !answered.has(id))
    .filter((record) => hasSameMarks(record.fields) || isCorrected(record));
  // After a failure the user may have left the form, and typed it all again into another one.
  const typedAgain = since.find(({ id, fields }) => {
    if (!answered.has(id) || nameOf(fields) !== nameOf(words)) return false;
    const { fields: joined, doubt } = join(words, base, fields);
    return !doubt && isSame(joined, fields);
  });
  const equal = alike.find(({ fields }) => isSame(fields, sent));
  const found = equal ?? alike.find(({ fields }) => hasSameMarks(fields)) ?? alike[0] ?? typedAgain;
  const isSure = equal && name && (!isForMany || isSame(words, sent));
  if (!found || isSure) return found?.id;
  const isNew = form.isShown
    ? await showTwoWayDialog({
        title: nameOf(found.fields) || undefined,
        message: '可能已经保存过，仍要新建吗？',
        cancelLabel: '就是它',
        confirmLabel: '新建',
      })
    : undefined;
  if (isNew === undefined) throw new ApiError(0, 'arrived', '还没有保存。');
  if (isNew) for (const { id } of alike) listed.add(id);
  return isNew ? undefined : found.id;
}

interface Brought<Fields> {
  readonly edit: Edit<Fields>;
  readonly doubt?: Fault;
}

/** The edit of a saved record over the record as it is `now`: what was changed elsewhere stays. */
export function bring<Fields extends object>(
  { id, base, words, sent }: Edit<Fields>,
  now: Fields,
  join: Join<Fields>,
): Brought<Fields> {
  // What has arrived without a reply is no change any more: whoever takes it back changes the record.
  const there = new Map<string, unknown>(Object.entries(now));
  const arrived = Object.entries(sent ?? {}).filter(([key, value]) => isSameValue(value, there.get(key)));
  const { fields, doubt } = join(words, { ...base, ...Object.fromEntries(arrived) }, now);
  return { edit: { id, base: now, words: fields }, doubt };
}

/** What keeps a form from being saved, and the field that it is about. */
export type Fault = readonly [message: string, field: unknown];

/** Asks the user to look at these parts of a record, which another phone has changed too. */
export const changedElsewhere = (parts: readonly string[], field: unknown): Fault => [
  `${parts.join('和')}刚在别处改过，还没有保存，请核对。`,
  field,
];

/** What was typed, merged with what another phone has changed. */
export interface Joined<Fields> {
  readonly fields: Fields;
  /** Where the changes contradict each other, `fields` has the other phone's, and the user has to look at them. */
  readonly doubt?: Fault;
  /** The fields that the `doubt` is about. */
  readonly torn?: readonly (keyof Fields)[];
}

/** Merges what was typed into the record that was `shown` with the record as it is `now`. */
export type Join<Fields> = (typed: Fields, shown: Fields, now: Fields) => Joined<Fields>;

/** Field by field, lists row by row: for records whose fields never contradict each other. */
export const joinFields = <Fields extends object>(
  typed: Fields,
  shown: Fields,
  now: Fields,
): Joined<Fields> => ({ fields: mergeChanges(typed, shown, now) });

/** What saving has to know of a kind of record. */
export interface RecordRules<Fields> {
  readonly join: Join<Fields>;
  /** As the service takes the fields. */
  readonly bodyOf: (fields: Fields) => JsonObject;
  /** What the user knows a record by: its name, which may be empty, and its day if it has one, which may change. */
  readonly marksOf: (fields: Fields) => readonly string[];
}

export interface ListedRecord<Fields> {
  readonly id: number;
  readonly fields: Fields;
}

export interface SavedRecord<Fields> extends RecordRules<Fields> {
  /** With `kind`, tells whose records these are, and which: others may have the same ids. */
  readonly client: SignedInClient;
  readonly kind: string;
  readonly form: Pick<ScreenState, 'isShown'>;
  /** The form stays open for the next record: other words after a lost reply may be that. */
  readonly isForMany?: boolean;
  /** Loads the list in which a record with these fields stands. */
  readonly list: (sent: Fields) => Promise<readonly ListedRecord<Fields>[]>;
  /** `undefined` where the list no longer has it: then the service says what has become of it. */
  readonly read: (id: number) => Promise<Fields | undefined>;
  /** Adds a record, or changes the one with that id; gives the id where the service tells it. */
  readonly write: (id: number | undefined, fields: Fields) => Promise<number | undefined>;
  /** Puts the edit into its form, with what was typed since it held `shown`, and stores it where there is a draft. */
  readonly keep: (edit: Edit<Fields>, shown: Fields) => void;
}

/** The `form` with a draft in it that another form has left. One of a new record takes its place. */
export function restore<Fields extends object>(
  draft: Edit<Fields>,
  form: Edit<Fields>,
  join: Join<Fields>,
): Brought<Fields> {
  if (form.id === undefined) return { edit: draft };
  const brought = bring(draft, form.base, join);
  const { fields, doubt } = join(brought.edit.words, form.base, form.words);
  return { edit: { ...form, words: fields }, doubt: brought.doubt ?? doubt };
}

/** An older draft of a record of which newer words go out: restoring it later must not undo them. */
export function giveWay<Fields extends object>(
  draft: Edit<Fields>,
  { base, words }: Edit<Fields>,
  join: Join<Fields>,
): Edit<Fields> {
  const { fields, torn = [] } = join(words, base, draft.words);
  return {
    ...draft,
    base: { ...join(words, base, draft.base).fields, ...pick(draft.base, torn) },
    words: { ...fields, ...pick(draft.words, torn) },
  };
}
