const segmenter = new Intl.Segmenter('zh', { granularity: 'grapheme' });

/** The digits of a text, however wide they were written. */
export const digitsIn = (text: string): string => text.normalize('NFKC').replace(/\D/g, '');

export const charactersOf = (text: string): string[] =>
  Array.from(segmenter.segment(text), ({ segment }) => segment);

/** Characters as people see them: an emoji of several code units counts once. */
export function countCharacters(text: string): number {
  let count = 0;
  for (const _ of segmenter.segment(text)) count++;
  return count;
}

export function firstCharacters(text: string, count: number): string {
  if (count <= 0) return '';
  for (const { index } of segmenter.segment(text)) if (count-- === 0) return text.slice(0, index);
  return text;
}

/**
 * The text after an edit, with as much of the new part as the limit allows. What stood there before
 * stays whole, also when it was longer than the limit; `caret` is where the new part ends.
 */
export function limitEdit(before: string, after: string, caret: number, limit: number): string {
  if (after.length <= limit) return after;
  const excess = countCharacters(after) - Math.max(limit, countCharacters(before));
  if (excess <= 0) return after;
  const head = after.slice(0, caret);
  return firstCharacters(head, countCharacters(head) - excess) + after.slice(caret);
}
