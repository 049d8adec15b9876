/** A pattern for any of the pieces, so that a long one can be written in readable parts. */
export const anyOf = (...pieces: readonly (string | RegExp)[]): string =>
  `(?:${pieces.map((piece) => (typeof piece === 'string' ? piece : piece.source)).join('|')})`;
