import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { Fate } from '../../net/api-error.ts';
import { isSameValue, mergeRow, mergeRows } from '../../state/merge-rows.ts';
import { bring, type Edit, isUnsaved, type Join } from '../../state/saving/edit.ts';
import { asJsonMap, isJsonObject, type JsonObject, textOrEmpty } from '../../values/json.ts';

/** The card's head, the texts of its shared link, or a block by its id. */
export type PartId = 'header' | 'share' | number;

/** A part's record with each of its settings by itself, as "enabled" or "config.title". */
type Settings = JsonObject;

/** Finds a row of a list, by its content or its index. */
export type RowTest = (row: unknown, place: number) => boolean;

/** Settings that only go out together: a text with its formatted form, and both texts of the shared link. */
const pairs = [
  ['config.text', 'content'],
  ['title', 'description'],
];

const nothing: Edit<Settings> = { base: {}, words: {} };

/**
 * A part of the card that is saved by itself, with all that was typed into it. As in any form, that is an `Edit`; only
 * that it holds no other settings than those which were typed.
 */
export class CardPart {
  readonly id: PartId;
  readonly #told = signal<JsonObject>({});
  readonly #isDeleted = signal(false);
  /** By another phone. Its open form still shows it, and what was typed into it can make a new one. */
  readonly isDeleted: ReadonlySignal<boolean> = this.#isDeleted;

  /** Shown on the card, and sent by itself. */
  readonly #typed = signal(nothing);
  /** The service won't have it: it stands in its form alone, and goes out again once some of it is corrected. */
  readonly #refused = signal(nothing);
  /** Typed before the editor was opened, and not saved: it waits for "恢复" or "丢弃". */
  readonly #offered = signal(nothing);

  /** As the user has left it: what the service last told, with what was typed since. */
  readonly record: ReadonlySignal<JsonObject> = computed(() =>
    withSettings(this.#told.value, this.#typed.value.words),
  );
  /** The same for its form, where texts that were refused can be corrected. */
  readonly inForm: ReadonlySignal<JsonObject> = computed(() =>
    withSettings(this.record.value, this.#refused.value.words),
  );
  readonly isUnsaved: ReadonlySignal<boolean> = computed(() => isUnsaved(this.#typed.value));
  /** Another phone has deleted the block under these words: they can only be saved in a new one. */
  readonly needsNewBlock: ReadonlySignal<boolean> = computed(
    () => this.#isDeleted.value && this.isUnsaved.value,
  );
  readonly isOffered: ReadonlySignal<boolean> = computed(() => {
    const { base, words } = this.#offered.value;
    const typed = this.#typed.value.words;
    // What was typed since takes the place of it.
    const isLeft = (key: string) => !(key in typed) && !isSameValue(words[key], base[key]);
    return this.needsNewBlock.value || Object.keys(words).some(isLeft);
  });
  /** All that the service may not have, with the rest of the record: a new block may need it. */
  readonly draft: ReadonlySignal<JsonObject | undefined> = computed(() => {
    const edit = layOver(this.#typed.value, this.#offered.value);
    const told = settingsOf(this.#told.value);
    return isUnsaved(edit) ? { ...layOver(edit, { base: told, words: told }) } : undefined;
  });

  constructor(id: PartId) {
    this.id = id;
  }

  /** The kind of block; empty when nobody knows it any more. */
  get type(): string {
    const { block_type } = { ...this.#offered.peek().words, ...this.record.peek() };
    return textOrEmpty(block_type);
  }

  /** As the service has it, as far as this phone knows: with the words that it has taken since it last told. */
  get saved(): JsonObject {
    return withSettings(this.#told.peek(), this.#typed.peek().base);
  }

  change(values: JsonObject): void {
    const words = settingsOf(values);
    const [typed, refused] = [this.#typed.peek(), this.#refused.peek()];
    // The rest may have been refused for the sake of the setting that is now corrected.
    const isCorrected = Object.keys(words).some((key) => key in refused.words);
    batch(() => {
      if (isCorrected) this.#refused.value = nothing;
      const base = { ...this.#toldOf(words), ...typed.base };
      this.#typed.value = layOver({ base, words }, isCorrected ? layOver(refused, typed) : typed);
    });
  }

  /** What the service says now; nothing of a block that is no more. What was typed stays over it. */
  take(record: JsonObject | undefined): void {
    this.#isDeleted.value = !record;
    if (!record) return;
    this.#told.value = record;
    this.#changeAll((edit) => bring(edit, this.#toldOf(edit.words), joinSettings).edit);
  }

  #toldOf(settings: Settings): Settings {
    const told = settingsOf(this.#told.peek());
    return Object.fromEntries(Object.keys(settings).map((key) => [key, told[key]]));
  }

  #changeAll(change: (edit: Edit<Settings>) => Edit<Settings>): void {
    for (const edit of [this.#typed, this.#refused, this.#offered]) edit.value = change(edit.peek());
  }

  /** The user has deleted the block, or made a new one of its words. */
  forget(): void {
    this.#changeAll(() => nothing);
  }

  /** The user has deleted a picture: words at the others stay with them, also before the card has loaded again. */
  dropPicture(isIt: RowTest): void {
    const key = 'config.images';
    const drop = (settings: Settings): Settings => {
      const images = settings[key];
      const left = Array.isArray(images) && images.filter((row, place) => !isIt(row, place));
      return left ? { ...settings, [key]: left } : settings;
    };
    const now = this.#toldOf({ [key]: [] });
    this.#typed.value = layOver(this.#typed.peek(), { base: now, words: now });
    this.#changeAll(({ base, words }) => ({ base: drop(base), words: drop(words) }));
  }

  get #waiting(): Settings {
    const { base, words } = this.#typed.peek();
    const isChanged = (key: string) => !isSameValue(words[key], base[key]);
    const pairOf = (key: string) => pairs.find((pair) => pair.includes(key)) ?? [key];
    return Object.fromEntries(Object.entries(words).filter(([key]) => pairOf(key).some(isChanged)));
  }

  /** Whether more goes out than what was typed: another phone may have changed it. */
  get isSentWhole(): boolean {
    return this.id === 'share' || Object.values(this.#waiting).some(Array.isArray);
  }

  /** The service may have it already. */
  get isUnanswered(): boolean {
    return this.#typed.peek().sent !== undefined;
  }

  /** What waits goes out now. Gives it as the service takes it. */
  goOut(): JsonObject {
    const sent = this.#waiting;
    this.#typed.value = { ...this.#typed.peek(), sent };
    return withSettings({}, sent);
  }

  /** What came of it. When nobody knows, it stays `sent`: the next `take` tells. */
  settle(fate: Fate | 'arrived'): void {
    if (fate === 'unknown') return;
    const { base, words, sent = {} } = this.#typed.peek();
    const isCorrected = Object.entries(sent).some(([key, value]) => words[key] !== value);
    if (fate === 'arrived') this.#typed.value = { base: { ...base, ...sent }, words };
    else if (fate !== 'refused' || isCorrected) this.#typed.value = { base, words };
    else {
      const before = Object.fromEntries(Object.keys(sent).map((key) => [key, base[key]]));
      batch(() => {
        this.#typed.value = { base, words: { ...words, ...before } };
        this.#refused.value = layOver({ base: before, words: sent }, this.#refused.peek());
      });
    }
  }

  /** The editor opens again: what could not be saved is offered. */
  offer(): void {
    this.#offered.value = layOver(this.#typed.peek(), this.#offered.peek());
    this.#typed.value = nothing;
  }

  /** "恢复": under what was typed since. */
  restore(): void {
    this.#typed.value = layOver(this.#typed.peek(), this.#offered.peek());
    this.#offered.value = nothing;
  }

  /** "丢弃" */
  discard(): void {
    this.#offered.value = nothing;
    if (this.#isDeleted.peek()) this.#typed.value = nothing;
  }

  /** Takes a stored draft. Newer ones come first. */
  addDraft(draft: unknown): void {
    this.#offered.value = layOver(this.#offered.peek(), readDraft(asJsonMap(draft)));
  }
}

/** Older drafts hold the changed settings with the lists that they were made of, or a block that was deleted elsewhere. */
function readDraft({ base, words, sent, deleted, lists, ...changes }: JsonObject): Edit<Settings> {
  if (isJsonObject(words))
    return { base: asJsonMap(base), words, sent: isJsonObject(sent) ? sent : undefined };
  const before = Object.entries(asJsonMap(lists)).map(([key, list]) => [key, asJsonMap(list).before]);
  return {
    base: Object.fromEntries(before),
    words: settingsOf(isJsonObject(deleted) ? deleted : changes),
  };
}

/** Both edits as one. Where both have words, the newer ones stay. */
const layOver = (newer: Edit<Settings>, older: Edit<Settings>): Edit<Settings> => ({
  base: { ...older.base, ...newer.base },
  words: { ...older.words, ...newer.words },
  sent: older.sent || newer.sent ? { ...older.sent, ...newer.sent } : undefined,
});

const config = 'config.';

function settingsOf({ config: inner, ...record }: JsonObject): Settings {
  const settings = Object.entries(asJsonMap(inner)).map(([key, value]) => [config + key, value]);
  return { ...record, ...Object.fromEntries(settings) };
}

function withSettings(record: JsonObject, settings: Settings): JsonObject {
  let next = record;
  for (const [key, value] of Object.entries(settings)) {
    next = key.startsWith(config)
      ? { ...next, config: { ...asJsonMap(next.config), [key.slice(config.length)]: value } }
      : { ...next, [key]: value };
  }
  return next;
}

/** What was typed stays, over what another phone has made of other settings and rows. */
export const joinSettings: Join<Settings> = (typed, shown, now) => ({
  fields: Object.fromEntries(
    Object.entries(typed).map(([key, value]) => [key, joinSetting(key, value, shown[key], now[key])]),
  ),
});

function joinSetting(key: string, mine: unknown, shown: unknown, theirs: unknown): unknown {
  // The service takes blanks away: they would go from under the cursor.
  if (isSameValue(mine, theirs)) return mine;
  if (!Array.isArray(mine) || !Array.isArray(theirs)) return isSameValue(mine, shown) ? theirs : mine;
  const before = Array.isArray(shown) ? shown : [];
  // Pictures are added and deleted by requests of their own: saving their list only changes their words.
  if (key === 'config.images') return joinWords(mine, before, theirs);
  // The cells of a split picture are its parts, from left to right. Those to the right are added as they get words.
  if (key === 'config.cells') {
    const added = isSameValue(mine, before) ? [] : mine.slice(theirs.length);
    return joinWords(mine, before, [...theirs, ...added]);
  }
  return mergeRows(before, mine, theirs);
}

const idOf = (row: unknown) => asJsonMap(row).id;

/** The rows of `theirs`, with the words that were typed here. Those without an id are known by their place. */
function joinWords(mine: readonly unknown[], before: readonly unknown[], theirs: readonly unknown[]) {
  return theirs.map((row, place) => {
    const id = idOf(row);
    const ofIt = (list: readonly unknown[]) =>
      id === undefined ? list[place] : list.find((other) => idOf(other) === id);
    return mergeRow(ofIt(before) ?? {}, ofIt(mine) ?? {}, row);
  });
}
