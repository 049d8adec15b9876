/*
 * Runs `BrowserStorage` in a real browser, against the same IndexedDB database that the class
 * opens by name. The tests share that database and its stored key, so each removes the value it
 * wrote before it ends. Some open a second connection to look at the raw stores or to empty one;
 * others make `put` fail or have the browser delete its data midway.
 */
import { expect, test, vi } from 'vitest';
import { cdp } from 'vitest/browser';
import { BrowserStorage } from './browser-storage.ts';
import { done, finished } from './indexed-db.ts';

test('values come back, in the order of the calls, also in another window', async () => {
  const storage = new BrowserStorage();
  void storage.write('session', 'first');
  void storage.delete('session');
  // Nothing is awaited up to here, so the read below has to wait for all three calls. Were it to
  // run ahead, it would find nothing or 'first'.
  void storage.write('session', '中文 🙂');
  expect(await storage.read('session')).toBe('中文 🙂');
  // A second instance shares no memory with the first: it can decrypt the value only with the key
  // from the database.
  expect(await new BrowserStorage().read('session')).toBe('中文 🙂');
  expect(await storage.keys('sess')).toEqual(['session']);
  void storage.write('session', 'late');
  await storage.delete('session');
  expect(await storage.read('session')).toBeUndefined();
});

test('nothing lies readable in the browser, and the key cannot be taken out', async () => {
  const storage = new BrowserStorage();
  await storage.write('session', 'secret-token');
  const database = await done(indexedDB.open('tavlo-secure'));
  const read = (store: string, key: string) =>
    new Promise<unknown>((resolve) => {
      const request = database.transaction(store).objectStore(store).get(key);
      request.onsuccess = () => resolve(request.result);
    });
  const sealed = (await read('values', 'session')) as { data: ArrayBuffer };
  // The decoder replaces invalid bytes instead of throwing, so ciphertext can be searched as text.
  expect(new TextDecoder().decode(sealed.data)).not.toContain('secret-token');
  const key = (await read('keys', 'values')) as CryptoKey;
  // The key was generated as not extractable, so the browser refuses the export although the page
  // holds the key object.
  await expect(crypto.subtle.exportKey('raw', key)).rejects.toThrow();
  database.close();
  await storage.delete('session');
});

/** Fails that many writes the way a full disk does: `put` succeeds, and its transaction is aborted afterwards. */
function fillDisk(times = Number.POSITIVE_INFINITY) {
  // Taken before the spy replaces it; otherwise the mock would call itself without end.
  const { put } = IDBObjectStore.prototype;
  return vi.spyOn(IDBObjectStore.prototype, 'put').mockImplementation(function (
    this: IDBObjectStore,
    ...args
  ) {
    const request = put.apply(this, args);
    // The transaction is still active while its request reports success, so it can be aborted
    // here. With `times` at 1 only the first `put` is undone; infinity stays infinity when it is
    // decremented.
    if (times-- > 0) request.addEventListener('success', () => this.transaction.abort());
    return request;
  });
}

test('a disk that turns out to be full when the value is written down is told', async () => {
  const storage = new BrowserStorage();
  await storage.write('kept', 'before');
  const full = fillDisk();
  // Every `put` fails here, so trying again cannot help and the caller has to get the error. The
  // abort also rolls the value back, which is why 'before' is still there afterwards.
  await expect(storage.write('kept', 'after')).rejects.toBeDefined();
  full.mockRestore();
  expect(await storage.read('kept')).toBe('before');
  await storage.delete('kept');
});

test('nothing is enciphered with a key that was not written down', async () => {
  // Not by clearing all data: the database would close a moment later, and the storage use up its only retry on that.
  await new BrowserStorage().delete('kept');
  // Without a version this opens the database as it stands. The deletion above has made sure that
  // it exists with its stores; otherwise an empty one would be created.
  const database = await done(indexedDB.open('tavlo-secure'));
  const keys = database.transaction('keys', 'readwrite').objectStore('keys');
  keys.clear();
  await finished(keys);
  database.close();
  const full = fillDisk(1);
  // With no key stored, the first `put` is that of a new key, and it is undone. The value must
  // then be encrypted with a key from a second attempt, whose `put` goes through.
  await new BrowserStorage().write('kept', 'draft');
  full.mockRestore();
  // A new instance has to load the key from the database. A value encrypted with the lost key
  // would come back as `undefined`.
  const storage = new BrowserStorage();
  expect(await storage.read('kept')).toBe('draft');
  await storage.delete('kept');
});

test('a browser that clears its data closes the storage for a moment, whatever is under way', async () => {
  const storage = new BrowserStorage();
  const clearData = () =>
    cdp().send('Storage.clearDataForOrigin', { origin: location.origin, storageTypes: 'indexeddb' });
  for (let round = 0; round < 5; round++) {
    await storage.write('session', 'before');
    let isCleared = false;
    const clearing = clearData().then(() => {
      isCleared = true;
    });
    // Writes go on until the clearing is over, so that it hits them at different stages. Single
    // ones may fail; what counts is that the write after the loop succeeds.
    while (!isCleared) await storage.write('session', 'meanwhile').catch(() => {});
    await clearing;
  }
  await storage.write('session', 'before');
  await clearData();
  expect(await storage.read('session')).toBeUndefined();
  await storage.write('session', 'after');
  expect(await new BrowserStorage().read('session')).toBe('after');
  await storage.delete('session');
});
