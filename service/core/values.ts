// What a request carries, read without trust: a wrong type reads as nothing.

/** A text as it was typed; a number as its text. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '';

export const trimmed = (value: unknown): string => textOf(value).trim();

export const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(trimmed).filter((text) => text !== '') : [];

/** How many characters people see in it, emoji included. */
export const lengthOf = (text: string): number => [...text].length;
