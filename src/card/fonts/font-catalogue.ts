import { asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';

/** A part of a font: one file for some ranges of characters. */
export interface CardFontSlice {
  readonly url: string;
  readonly sha256: string;
  readonly bytes: number;
  /** First and last code point of each range. */
  readonly ranges: readonly (readonly [first: number, last: number])[];
}

export interface CardFont {
  readonly code: string;
  readonly slices: readonly CardFontSlice[];
}

export const parseCardFontCatalog = ({ fonts }: JsonObject): CardFont[] =>
  asJsonMapList(fonts).map(({ code, slices }) => ({
    code: textOrEmpty(code),
    slices: asJsonMapList(slices).map(({ url, sha256, bytes, ranges }) => ({
      url: textOrEmpty(url),
      sha256: textOrEmpty(sha256).toLowerCase(),
      bytes: jsonIntOrNull(bytes) ?? 0,
      ranges: Array.isArray(ranges) ? ranges.flatMap(readRange) : [],
    })),
  }));

function readRange(range: unknown): [number, number][] {
  if (!Array.isArray(range) || range.length !== 2) return [];
  const [first, last] = range.map(jsonIntOrNull);
  return first === undefined || last === undefined ? [] : [[first, last]];
}

/** `codePoints` must be sorted, for a fast search: a font has hundreds of slices with many ranges each. */
export const sliceCoversAny = ({ ranges }: CardFontSlice, codePoints: readonly number[]): boolean =>
  ranges.some(([first, last]) => {
    let [low, high] = [0, codePoints.length];
    while (low < high) {
      const middle = (low + high) >> 1;
      if (codePoints[middle]! < first) low = middle + 1;
      else high = middle;
    }
    return low < codePoints.length && codePoints[low]! <= last;
  });
