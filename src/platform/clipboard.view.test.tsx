import { afterEach, expect, test, vi } from 'vitest';
import { clipboard } from './clipboard.ts';

afterEach(() => vi.restoreAllMocks());

test('a text that is still to come is handed over within the tap, and an empty one is not copied', async () => {
  const copied: string[] = [];
  const write = vi.spyOn(navigator.clipboard, 'write').mockImplementation(async ([item]) => {
    copied.push(await (await item!.getType('text/plain')).text());
  });
  const copy = (text: string) => {
    let resolve = (_: string) => {};
    const isCopied = clipboard.writeText(
      new Promise((done) => {
        resolve = done;
      }),
    );
    // The text is still unresolved here, so `write` must have been called without waiting for it.
    expect(write).toHaveBeenCalledOnce();
    write.mockClear();
    resolve(text);
    return isCopied;
  };
  expect([await copy('三月有空'), await copy(''), copied]).toEqual([true, false, ['三月有空']]);
});
