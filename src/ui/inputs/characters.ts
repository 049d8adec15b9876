/** What most texts consist of: here each character is one code unit. */
const isPlain = /^[\n\x20-\x7e\u3000-\u3029\u4e00-\u9fff\uff01-\uff9d]*$/;

let segmenter: Intl.Segmenter | undefined;

/** The first call takes long, and the first screens need none. */
function segmentsOf(text: string): Intl.Segments {
  segmenter ??= new Intl.Segmenter('zh', { granularity: 'grapheme' });
  return segmenter.segment(text);
}

/** The digits of a text, however wide they were written. */
export const digitsIn = (text: string): string => text.normalize('NFKC').replace(/\D/g, '');

export const charactersOf = (text: string): string[] =>
  isPlain.test(text) ? text.split('') : Array.from(segmentsOf(text), ({ segment }) => segment);

/** Characters as people see them: an emoji of several code units counts once. */
export function countCharacters(text: string): number {
  if (isPlain.test(text)) return text.length;
  let count = 0;
  for (const _ of segmentsOf(text)) count++;
  return count;
}

export function firstCharacters(text: string, count: number): string {
  if (count <= 0) return '';
  if (isPlain.test(text)) return text.slice(0, count);
  for (const { index } of segmentsOf(text)) if (count-- === 0) return text.slice(0, index);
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
