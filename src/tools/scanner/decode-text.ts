/**
 * The encodings that a code can name, by their numbers. UTF-8 is missing, as it is tried first anyway; the
 * others are rare, and guessed.
 */
const named: Readonly<Record<number, string>> = {
  1: 'iso-8859-1',
  3: 'iso-8859-1',
  20: 'shift_jis',
  25: 'utf-16be',
  28: 'big5',
  29: 'gb18030',
  30: 'euc-kr',
};

/** Codes rarely name their encoding: newer ones use UTF-8, older Chinese ones GB 18030. */
export function decodeText(bytes: Uint8Array, encoding?: number): string {
  try {
    return new TextDecoder(named[encoding ?? 0] ?? 'utf-8', { fatal: true }).decode(bytes);
  } catch {
    return new TextDecoder('gb18030').decode(bytes);
  }
}
