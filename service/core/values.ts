// What a request carries, read without trust: a wrong type reads as nothing.

/** A text as it was typed; a number as its text. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '';

export const trimmed = (value: unknown): string => textOf(value).trim();

export const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(trimmed).filter((text) => text !== '') : [];

const segmenter = new Intl.Segmenter('zh', { granularity: 'grapheme' });

/** How many characters people see in it: an emoji made of several parts counts once. */
export const lengthOf = (text: string): number => [...segmenter.segment(text)].length;
