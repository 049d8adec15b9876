import type { JsonObject } from '../net/api-error.ts';
import { asJsonMap, isJsonObject, textOrEmpty } from '../net/json.ts';
import type { AppDependencies, Lifecycle } from '../platform/dependencies.ts';
import type { SecureStorage } from '../platform/secure-storage.ts';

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

  /** Writes after a short pause, so that a burst of changes writes once. */
  saveSoon(data: JsonObject): void {
    this.#waiting = data;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.flush(), pauseMs);
  }

  /** Writes what still waits. A failed write is not told: the form itself is still there. */
  async flush(): Promise<void> {
    clearTimeout(this.#timer);
    const data = this.#waiting;
    this.#waiting = undefined;
    if (!data || this.#isOver) return;
    const value = JSON.stringify({ version: this.version, data, owner: owners.get(this.#storage) });
    await this.#storage.write(this.#key, value).catch(() => {});
  }

  /** The stored draft, when it still fits the record; one of another version is deleted. */
  async load(): Promise<JsonObject | undefined> {
    try {
      const text = await this.#storage.read(this.#key);
      if (!text) return undefined;
      const stored = asJsonMap(JSON.parse(text));
      const owner = owners.get(this.#storage);
      // Written in a window in which somebody else was still signed in.
      if (owner && stored.owner !== undefined && stored.owner !== owner) return undefined;
      const data = asJsonMap(stored.data);
      if (textOrEmpty(stored.version) === this.version || isJsonObject(data.over)) return data;
      await this.#storage.delete(this.#key);
    } catch {
      // an unreadable draft is none
    }
    return undefined;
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
