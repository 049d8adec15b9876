import { countCharacters } from '../../src/ui/inputs/characters.ts';

// What a request carries, read without trust: a wrong type reads as nothing.

/** A text as it was typed; a number as its text. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '';

export const trimmed = (value: unknown): string => textOf(value).trim();

export const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(trimmed).filter((text) => text !== '') : [];

/** How many code units people may see as one character; an emoji of several people has 15. */
const mostUnits = 20;

/** Whether people see more characters in it. What is far too long isn't counted. */
export const isLonger = (text: string, most: number): boolean =>
  text.length > most * mostUnits || countCharacters(text) > most;
