import type { AppDependencies, Lifecycle } from '../platform/dependencies.ts';
import type { SecureStorage } from '../platform/secure-storage.ts';
import { asJsonMap, type JsonObject } from '../values/json.ts';

export const draftKeyPrefix = 'mini_draft_';
const pauseMs = 400;

const keyOf = (kind: string, id: string | number) => `${draftKeyPrefix}${kind}_${id}`;

const ownerKey = 'draft_owner_v1';

/** The id of the user who is signed in in this window. Another window may already have another user. */
const owners = new WeakMap<SecureStorage, string>();

/** How often the drafts were deleted because another user signed in. */
const changesOfOwner = new WeakMap<SecureStorage, number>();

/** Drafts that are written in another way are deleted: nobody could read them. */
const draftVersion = 'v2';

/** A stored draft, whose form may be closed by now. */
export interface LeftDraft {
  readonly key: string;
  /** The stored text, unparsed. */
  readonly text: string;
  readonly data: JsonObject;
}

async function readLeftDraft(
  storage: SecureStorage,
  key: string,
  version: string,
): Promise<LeftDraft | undefined> {
  try {
    const text = await storage.read(key);
    if (!text) return undefined;
    const stored = asJsonMap(JSON.parse(text));
    const owner = owners.get(storage);
    // Another user's draft, from a window in which they were still signed in.
    if (owner && stored.owner !== undefined && stored.owner !== owner) return undefined;
    const data = asJsonMap(stored.data);
    if (stored.version === version) return { key, text, data };
    await storage.delete(key);
  } catch {
    // an unreadable draft counts as none
  }
  return undefined;
}

/** In a key, stands between the record's id and the form's: two open forms of one record keep a draft each. */
const formMark = '~';

/** The stored drafts for a record, the newest first. */
export async function readLeftDrafts(
  storage: SecureStorage,
  kind: string,
  id: string | number,
  version = draftVersion,
): Promise<readonly LeftDraft[]> {
  const place = keyOf(kind, id);
  const keys = await storage.keys(place).catch(() => []);
  const own = keys.filter((key) => key === place || key.startsWith(place + formMark));
  const drafts = await Promise.all(own.sort().map((key) => readLeftDraft(storage, key, version)));
  return drafts.filter((draft) => draft !== undefined).reverse();
}

export const rewriteLeftDraft = ({ key, text }: LeftDraft, data: JsonObject): LeftDraft => ({
  key,
  text: JSON.stringify({ ...asJsonMap(JSON.parse(text)), data }),
  data,
});

/** Deletes a stored draft, or puts `next` in its place, unless its form has changed it since. */
export async function replaceLeftDraft(
  storage: SecureStorage,
  left: LeftDraft,
  next?: LeftDraft,
): Promise<void> {
  try {
    if ((await storage.read(left.key)) !== left.text) return;
    if (next) await storage.write(left.key, next.text);
    else await storage.delete(left.key);
  } catch {
    // the draft is offered once more
  }
}

let formCount = 0;

/** The id under which a form stores its draft, apart from other forms of the same record. Later ids sort behind. */
export function newFormId({ clock, random }: Pick<AppDependencies, 'clock' | 'random'>, id: string | number) {
  const digits = (number: number, length: number) => number.toString(36).padStart(length, '0');
  const windows = 36 ** 4;
  const opened = digits(clock.now(), 9) + digits(formCount++ % windows, 4);
  return `${id}${formMark}${opened}${digits(Math.floor(random() * windows), 4)}`;
}

/** Stores what the user typed into a form and did not save. */
export class MiniAppDraftStore {
  readonly #storage: SecureStorage;
  readonly #undo: () => void;
  readonly #kind: string;
  readonly #changesOfOwner: number | undefined;
  #key: string;
  readonly #version: string;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #waiting: JsonObject | undefined;
  #isWritten = true;

  constructor(
    platform: { readonly secureStorage: SecureStorage; readonly lifecycle: Lifecycle },
    kind: string,
    id: string | number,
    version = draftVersion,
  ) {
    this.#storage = platform.secureStorage;
    this.#kind = kind;
    this.#changesOfOwner = changesOfOwner.get(this.#storage);
    this.#key = keyOf(kind, id);
    this.#version = version;
    // The phone may end an app in the background without telling it.
    this.#undo = platform.lifecycle.onPaused(() => void this.flush());
  }

  get key(): string {
    return this.#key;
  }

  /** False when the phone could not store the last words: it may be full. */
  get isWritten(): boolean {
    return this.#isWritten;
  }

  /** Writes after a short pause, so that a burst of changes writes once. */
  saveSoon(data: JsonObject): void {
    this.#waiting = data;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush(), pauseMs);
  }

  /** Writes at once what `saveSoon` still holds back. False when the phone could not store it. */
  async flush(): Promise<boolean> {
    clearTimeout(this.#timer);
    const data = this.#waiting;
    this.#waiting = undefined;
    if (!data || this.#isOver) return true;
    this.#isWritten = await this.#storage.write(this.#key, this.#textOf(data)).then(
      () => true,
      () => false,
    );
    return this.#isWritten;
  }

  #textOf(data: JsonObject): string {
    return JSON.stringify({ version: this.#version, data, owner: owners.get(this.#storage) });
  }

  /** Stores `data` as a draft of its own. What is saved from now on goes under the new `id`. */
  leave(data: JsonObject, id: string): LeftDraft {
    const left = { key: this.#key, text: this.#textOf(data), data };
    this.#waiting = undefined;
    if (!this.#isOver) void this.#storage.write(left.key, left.text).catch(() => {});
    this.#key = keyOf(this.#kind, id);
    return left;
  }

  async clear(): Promise<void> {
    clearTimeout(this.#timer);
    this.#waiting = undefined;
    this.#isWritten = true;
    if (!this.#isOver) await this.#storage.delete(this.#key).catch(() => {});
  }

  /** Another user has signed in since. A form that gets a late reply must not write into their drafts. */
  get #isOver(): boolean {
    return changesOfOwner.get(this.#storage) !== this.#changesOfOwner;
  }

  /** From now on the form is for this record. Its draft so far is deleted. */
  async moveTo(id: string | number): Promise<void> {
    const cleared = this.clear();
    this.#key = keyOf(this.#kind, id);
    await cleared;
  }

  /** Call it when the form closes: what still waits is written at once. */
  close(): void {
    this.#undo();
    void this.flush();
  }
}

/** The place that the photo calendar showed last: it may be where somebody lives. */
export const lastPlaceKey = 'photo_calendar_v1';
/** What the user shows and hides in the calendar: who signs in next would miss their own shoots there. */
export const calendarLayersKey = 'mini_calendar_layers_v2';

/**
 * Call it at each sign-in, and at each start with a session: the phone may have ended the app before this was done.
 * Drafts hold clients' names and figures, unfinished uploads hold photos, and the last place may be a home. They stay
 * for the same user, as does the choice of layers, and are deleted when another one signs in, or one whose id is unknown.
 */
export async function dropDraftsOfOthers(
  { journal, secureStorage: storage }: Pick<AppDependencies, 'journal' | 'secureStorage'>,
  uid: number | undefined,
): Promise<void> {
  owners.set(storage, String(uid));
  try {
    if (uid !== undefined && (await storage.read(ownerKey)) === String(uid)) return;
    changesOfOwner.set(storage, (changesOfOwner.get(storage) ?? 0) + 1);
    // The owner goes first: drafts that can't be deleted now must not count as the new user's.
    await storage.delete(ownerKey);
    const drafts = await storage.keys(draftKeyPrefix);
    for (const key of [lastPlaceKey, calendarLayersKey, ...drafts]) await storage.delete(key);
    await journal.keepOnly(String(uid));
    if (uid !== undefined) await storage.write(ownerKey, String(uid));
  } catch {
    // signing in matters more; the next sign-in tries again
  }
}

/** The id of the user whose drafts this phone keeps, who is the signed-in one. Throws when it is not known. */
export async function draftOwner(storage: SecureStorage): Promise<string> {
  const owner = await storage.read(ownerKey);
  if (!owner) throw new Error('Nobody knows whose drafts these are.');
  return owner;
}
