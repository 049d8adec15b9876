/** A pattern in pieces, each of which can be read, and changed, by itself. */
export const anyOf = (...pieces: readonly (string | RegExp)[]): string =>
  `(?:${pieces.map((piece) => (typeof piece === 'string' ? piece : piece.source)).join('|')})`;
