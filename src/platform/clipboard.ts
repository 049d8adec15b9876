import type { Clipboard } from './dependencies.ts';

/** Gives the clipboard a promise of the text. If that turns out empty, the clipboard stays as it is. */
function writeLater(coming: Promise<string>): Promise<void> {
  const words = coming.then((text) => {
    if (!text) throw new Error('Nothing to copy');
    return new Blob([text], { type: 'text/plain' });
  });
  return navigator.clipboard.write([new ClipboardItem({ 'text/plain': words })]);
}

export const clipboard: Clipboard = {
  readText: () => navigator.clipboard.readText().catch(() => undefined),
  writeText: (text) =>
    (typeof text === 'string' ? navigator.clipboard.writeText(text) : writeLater(text)).then(
      () => true,
      () => false,
    ),
};
