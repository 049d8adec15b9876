import { done, finished, OrderedDatabase, unlessClosed } from './indexed-db.ts';
import type { SecureStorage } from './secure-storage.ts';

const databaseName = 'tavlo-secure';

interface Sealed {
  readonly iv: Uint8Array<ArrayBuffer>;
  readonly data: ArrayBuffer;
}

interface Opened {
  readonly database: IDBDatabase;
  /** A promise, so that the first values can be read while the key is still loading. */
  readonly key: Promise<CryptoKey>;
}

/**
 * Values encrypted with a key that the browser keeps and never hands out. One that can no longer be
 * decrypted counts as missing: otherwise every start would fail.
 */
export class BrowserStorage implements SecureStorage {
  /** Encryption takes a moment: without a fixed order a deletion could overtake the write before it. */
  readonly #storage = new OrderedDatabase(open);

  read(key: string): Promise<string | undefined> {
    return this.#storage.reading(async (opened) => {
      const sealed = await done<Sealed | undefined>(values(opened.database, 'readonly').get(key));
      if (!sealed) return undefined;
      const cipherKey = await opened.key;
      try {
        const text = await crypto.subtle.decrypt({ name: 'AES-GCM', iv: sealed.iv }, cipherKey, sealed.data);
        return new TextDecoder().decode(text);
      } catch {
        return undefined;
      }
    });
  }

  write(key: string, value: string): Promise<void> {
    return this.#storage.inTurn(async (opened) => {
      const { database } = opened;
      const cipherKey = await opened.key;
      const iv = crypto.getRandomValues(new Uint8Array(12));
      const text = new TextEncoder().encode(value);
      const data = await crypto.subtle.encrypt({ name: 'AES-GCM', iv }, cipherKey, text);
      const store = values(database, 'readwrite');
      store.put({ iv, data } satisfies Sealed, key);
      await finished(store);
    });
  }

  delete(key: string): Promise<void> {
    return this.#storage.inTurn(async ({ database }) => {
      await done(values(database, 'readwrite').delete(key));
    });
  }

  keys(prefix: string): Promise<string[]> {
    return this.#storage.reading(async ({ database }) => {
      const all = await done(values(database, 'readonly').getAllKeys());
      return all.map(String).filter((key) => key.startsWith(prefix));
    });
  }

  exclusive<T>(name: string, action: () => Promise<T>): Promise<T> {
    return navigator.locks.request(name, action);
  }
}

const values = (database: IDBDatabase, mode: IDBTransactionMode) =>
  database.transaction('values', mode).objectStore('values');

const keysOf = (database: IDBDatabase, mode: IDBTransactionMode) =>
  database.transaction('keys', mode).objectStore('keys');

async function open(): Promise<Opened> {
  const request = indexedDB.open(databaseName, 1);
  request.onupgradeneeded = () => {
    request.result.createObjectStore('values');
    request.result.createObjectStore('keys');
  };
  const database = await done(request);
  // Otherwise the browser may delete the database when the disk is full, and drafts with it.
  void navigator.storage.persist().catch(() => {});
  const key = unlessClosed(database, cipherKey(database));
  // Whoever awaits the key handles its failure.
  key.catch(() => {});
  return { database, key };
}

/** Two windows may start at once: whichever key is stored first counts for both. */
async function cipherKey(database: IDBDatabase): Promise<CryptoKey> {
  const known = await done<CryptoKey | undefined>(keysOf(database, 'readonly').get('values'));
  if (known) return known;
  const fresh = await crypto.subtle.generateKey({ name: 'AES-GCM', length: 256 }, false, [
    'encrypt',
    'decrypt',
  ]);
  const keys = keysOf(database, 'readwrite');
  const stored = await done<CryptoKey | undefined>(keys.get('values'));
  if (stored) return stored;
  keys.put(fresh, 'values');
  // Values that are encrypted with a key that was not stored are lost.
  await finished(keys);
  return fresh;
}
