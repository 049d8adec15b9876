import type { Clipboard } from './dependencies.ts';

/** A text that is still to come goes to the clipboard as a promise, and one without words leaves it as it is. */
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
