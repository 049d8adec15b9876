import type { AppDependencies, Lifecycle } from '../platform/dependencies.ts';
import type { SecureStorage } from '../platform/secure-storage.ts';
import { asJsonMap, isJsonObject, type JsonObject, textOrEmpty } from '../values/json.ts';

export const draftKeyPrefix = 'mini_draft_';
const pauseMs = 400;

const keyOf = (kind: string, id: string | number) => `${draftKeyPrefix}${kind}_${id}`;

const ownerKey = 'draft_owner_v1';

/** Who is signed in in this window. In another one it may be somebody else by now. */
const owners = new WeakMap<SecureStorage, string>();

/** For a start that finds a stored session. */
export async function rememberDraftOwner(storage: SecureStorage, session: Promise<unknown>): Promise<void> {
  const reading = storage.read(ownerKey).catch(() => undefined);
  const [owner, found] = await Promise.all([reading, session]);
  if (owner && found) owners.set(storage, owner);
}

/** How often the drafts of a phone went because somebody else signed in. */
const changesOfOwner = new WeakMap<SecureStorage, number>();

/** The version of a record that the service does not have yet. */
export const newRecord = 'new';

/** Words that a form has left on the phone. */
export interface LeftDraft {
  readonly key: string;
  /** As it lies there. */
  readonly text: string;
  readonly data: JsonObject;
}

/** What lies under the key, when it still fits the record; a draft of another version is deleted. */
export async function readLeftDraft(
  storage: SecureStorage,
  key: string,
  version: string,
): Promise<LeftDraft | undefined> {
  try {
    const text = await storage.read(key);
    if (!text) return undefined;
    const stored = asJsonMap(JSON.parse(text));
    const owner = owners.get(storage);
    // Written in a window in which somebody else was still signed in.
    if (owner && stored.owner !== undefined && stored.owner !== owner) return undefined;
    const data = asJsonMap(stored.data);
    if (textOrEmpty(stored.version) === version || isJsonObject(data.over)) return { key, text, data };
    await storage.delete(key);
  } catch {
    // an unreadable draft is none
  }
  return undefined;
}

/** Between the record and the form: each form of a record keeps its words for itself. */
const formMark = '~';

/** What the forms of a record have left, the newest first. */
export async function readLeftDrafts(
  storage: SecureStorage,
  kind: string,
  id: string | number,
  version: string,
): Promise<readonly LeftDraft[]> {
  const place = keyOf(kind, id);
  const keys = await storage.keys(place).catch(() => []);
  const own = keys.filter((key) => key === place || key.startsWith(place + formMark));
  const drafts = await Promise.all(own.sort().map((key) => readLeftDraft(storage, key, version)));
  return drafts.filter((draft) => draft !== undefined).reverse();
}

/** The same draft with other words. */
export const rewriteLeftDraft = ({ key, text }: LeftDraft, data: JsonObject): LeftDraft => ({
  key,
  text: JSON.stringify({ ...asJsonMap(JSON.parse(text)), data }),
  data,
});

/** Takes away what was left, or puts `next` in its place, unless the form that wrote it has written more since. */
export async function replaceLeftDraft(
  storage: SecureStorage,
  left: LeftDraft,
  next?: LeftDraft,
): Promise<void> {
  try {
    if ((await storage.read(left.key)) !== left.text) return;
    const { earlier } = asJsonMap(asJsonMap(JSON.parse(left.text)).data);
    // Earlier versions of the app kept older words within newer ones: those are offered the next time.
    const rest = next ?? (isJsonObject(earlier) ? rewriteLeftDraft(left, earlier) : undefined);
    if (rest) await storage.write(left.key, rest.text);
    else await storage.delete(left.key);
  } catch {
    // it is offered once more
  }
}

let formCount = 0;

/** The place of one form's words among those of the same record. Later ones sort behind. */
export function newFormId({ clock, random }: Pick<AppDependencies, 'clock' | 'random'>, id: string | number) {
  const digits = (number: number, length: number) => number.toString(36).padStart(length, '0');
  const windows = 36 ** 4;
  const opened = digits(clock.now(), 9) + digits(formCount++ % windows, 4);
  return `${id}${formMark}${opened}${digits(Math.floor(random() * windows), 4)}`;
}

/**
 * Keeps what the user typed into a form and did not save. A draft belongs to one version of its record and is
 * offered only while that version stands, unless it tells itself `over` what it was typed.
 */
export class MiniAppDraftStore {
  readonly #storage: SecureStorage;
  readonly #undo: () => void;
  readonly #kind: string;
  readonly #changesOfOwner: number | undefined;
  #key: string;
  version: string;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #waiting: JsonObject | undefined;

  constructor(
    platform: { readonly secureStorage: SecureStorage; readonly lifecycle: Lifecycle },
    kind: string,
    id: string | number,
    version = newRecord,
  ) {
    this.#storage = platform.secureStorage;
    this.#kind = kind;
    this.#changesOfOwner = changesOfOwner.get(this.#storage);
    this.#key = keyOf(kind, id);
    this.version = version;
    // An app in the background may be ended without a word.
    this.#undo = platform.lifecycle.onPaused(() => void this.flush());
  }

  get key(): string {
    return this.#key;
  }

  /** Writes after a short pause, so that a burst of changes writes once. */
  saveSoon(data: JsonObject): void {
    this.#waiting = data;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush(), pauseMs);
  }

  /** Writes what still waits. False when the phone could not: the words are in the form alone then. */
  async flush(): Promise<boolean> {
    clearTimeout(this.#timer);
    const data = this.#waiting;
    this.#waiting = undefined;
    if (!data || this.#isOver) return true;
    return this.#storage.write(this.#key, this.#textOf(data)).then(
      () => true,
      () => false,
    );
  }

  #textOf(data: JsonObject): string {
    return JSON.stringify({ version: this.version, data, owner: owners.get(this.#storage) });
  }

  /** Leaves these words where they are. What is kept from now on has the place `id`. */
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
    if (!this.#isOver) await this.#storage.delete(this.#key).catch(() => {});
  }

  /** An answer may reach a form long after its user has left: the drafts are somebody else's then. */
  get #isOver(): boolean {
    return changesOfOwner.get(this.#storage) !== this.#changesOfOwner;
  }

  /** The form is for this record and version now: the draft of what it was before goes. */
  async moveTo(id: string | number, version: string): Promise<void> {
    const cleared = this.clear();
    this.#key = keyOf(this.#kind, id);
    this.version = version;
    await cleared;
  }

  /** The form closes: its last words are written at once. */
  close(): void {
    this.#undo();
    void this.flush();
  }
}

/** The place that the photo calendar showed last: it may be where somebody lives. */
export const lastPlaceKey = 'photo_calendar_v1';

/**
 * Drafts hold clients' names and figures, and unfinished uploads photos. They wait for the same user to come back, as
 * the last place does, and go when another one signs in on this phone, or somebody of whom the service does not say who it is.
 */
export async function dropDraftsOfOthers(
  { journal, secureStorage: storage }: Pick<AppDependencies, 'journal' | 'secureStorage'>,
  uid: number | undefined,
): Promise<void> {
  owners.set(storage, String(uid));
  try {
    if (uid !== undefined && (await storage.read(ownerKey)) === String(uid)) return;
    changesOfOwner.set(storage, (changesOfOwner.get(storage) ?? 0) + 1);
    // First: what can't be deleted now must not pass for the new user's.
    await storage.delete(ownerKey);
    for (const key of [lastPlaceKey, ...(await storage.keys(draftKeyPrefix))]) await storage.delete(key);
    await journal.keepOnly(String(uid));
    if (uid !== undefined) await storage.write(ownerKey, String(uid));
  } catch {
    // signing in matters more; the next sign-in tries again
  }
}

/** Whose drafts this phone keeps: the account that is signed in. Fails when that is not known. */
export async function draftOwner(storage: SecureStorage): Promise<string> {
  const owner = await storage.read(ownerKey);
  if (!owner) throw new Error('Nobody knows whose drafts these are.');
  return owner;
}
