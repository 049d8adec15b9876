/*
 * Runs the journal against the browser's real database and locks, with several openings in one
 * page standing for several windows. The tests share that database, so each ends by clearing it
 * with `keepOnly`.
 */
import { expect, test, vi } from 'vitest';
import { BrowserJournal } from './browser-journal.ts';

const onLost = vi.fn();
const open = (account: string, takesOver = true) => new BrowserJournal().open(account, { takesOver, onLost });

test('files and records stay with their account until they are deleted', async () => {
  const first = (await open('7'))!;
  await first.write('file', new Blob(['photo']));
  await first.write('item', { tags: new Set([1, 2]) });
  const all = await first.readAll();
  expect([...all.keys()]).toEqual(['file', 'item']);
  expect(await (all.get('file') as Blob).text()).toBe('photo');
  expect(await first.read('item')).toEqual({ tags: new Set([1, 2]) });
  first.close();
  // '70' begins with '7', which would expose a key range that matched mere prefixes.
  const other = (await open('70'))!;
  expect(await other.readAll()).toEqual(new Map());
  await other.write('item', 1);
  other.close();
  await new BrowserJournal().keepOnly('70');
  expect(await new BrowserJournal().isEmpty('7')).toBe(true);
  expect(await new BrowserJournal().isEmpty('70')).toBe(false);
  await new BrowserJournal().keepOnly('');
});

test('one window writes: the one that took over last', async () => {
  onLost.mockClear();
  const first = (await open('7'))!;
  expect(await open('7', false)).toBeUndefined();
  const second = (await open('7'))!;
  await vi.waitFor(() => expect(onLost).toHaveBeenCalledTimes(1));
  // The second opening has replaced the writer id, so the write is refused, while reading below
  // still works and shows the other window's value.
  await expect(first.write('item', 1)).rejects.toMatchObject({ fault: 'taken' });
  await second.write('item', 2);
  expect(await first.read('item')).toBe(2);
  second.close();
  await vi.waitFor(async () => expect(await open('7', false)).toBeDefined());
  await new BrowserJournal().keepOnly('');
});

test('a page that Safari takes the lock from while it keeps it in memory goes on writing', async () => {
  const request = navigator.locks.request.bind(navigator.locks);
  let leave = () => {};
  // Rejecting this promise ends the lock callback with an `AbortError`, so the browser frees the
  // lock and `holdLock` asks for it again.
  const left = new Promise<void>((_, reject) => {
    leave = () => reject(new DOMException('', 'AbortError'));
  });
  const requested = vi
    .spyOn(navigator.locks, 'request')
    .mockImplementationOnce((name, options, use) =>
      request(name, options, (lock) => Promise.race([use(lock), left])),
    );
  const lost = vi.fn();
  const journal = (await new BrowserJournal().open('7', { takesOver: true, onLost: lost }))!;
  // Forgets the first request, so that the wait below ends only with the renewed one.
  requested.mockClear();
  leave();
  await vi.waitFor(() => expect(requested).toHaveBeenCalled());
  expect(await open('7', false)).toBeUndefined();
  await journal.write('item', 1);
  journal.close();
  await vi.waitFor(async () => expect(await open('7', false)).toBeDefined());
  expect(lost).not.toHaveBeenCalled();
});
