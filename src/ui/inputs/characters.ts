/** What most texts consist of: here each character is one code unit. */
const isPlain = /^[\n\x20-\x7e\u3000-\u3029\u4e00-\u9fff\uff01-\uff9d]*$/;

/** In many browsers `Intl.Segmenter` copies the whole text for each character: it gets short pieces. */
const pieceLength = 500;

let segmenter: Intl.Segmenter | undefined;

/** Makes the segmenter at the first call: that takes long, and the first screens don't need it. */
function* segmentsOf(text: string): Generator<string> {
  segmenter ??= new Intl.Segmenter('zh', { granularity: 'grapheme' });
  for (let start = 0, length = pieceLength; start < text.length; ) {
    const isCutInTwo = /[\ud800-\udbff]/.test(text[start + length - 1] ?? '');
    const end = start + length + (isCutInTwo ? 1 : 0);
    const found = Array.from(segmenter.segment(text.slice(start, end)), ({ segment }) => segment);
    // The last character may be cut off: the next piece starts with it, and is longer if it was the only one.
    if (end < text.length) found.pop();
    for (const segment of found) start += segment.length;
    length = found.length > 0 ? pieceLength : length * 2;
    yield* found;
  }
}

/** Also finds full-width digits. */
export const digitsIn = (text: string): string => text.normalize('NFKC').replace(/\D/g, '');

export const charactersOf = (text: string): string[] =>
  isPlain.test(text) ? text.split('') : [...segmentsOf(text)];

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
  let end = 0;
  for (const segment of segmentsOf(text)) {
    end += segment.length;
    if (--count === 0) break;
  }
  return text.slice(0, end);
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
