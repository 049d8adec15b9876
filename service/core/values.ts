import { countCharacters } from '../../src/ui/inputs/characters.ts';

// Readers for values of a request, which may have any type. A wrong type gives an empty value.

/** A text as it was typed; a number as its text. */
export const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : typeof value === 'number' ? String(value) : '';

/** Something that is seen: no blank, control character, joiner or empty letter. */
const visible = /[^\s\p{Cc}\p{Default_Ignorable_Code_Point}\u2800]/u;

/** A text without blanks around it; empty also when nothing in it can be seen. */
export function trimmed(value: unknown): string {
  const text = textOf(value).trim();
  return visible.test(text) ? text : '';
}

export const textsOf = (value: unknown): string[] =>
  Array.isArray(value) ? value.map(trimmed).filter((text) => text !== '') : [];

/** The most code units in what people see as one character; an emoji of several people has 15. */
const mostUnits = 20;

/** Whether the text has more characters than `most`, as people count them. */
export const isLonger = (text: string, most: number): boolean =>
  text.length > most * mostUnits || countCharacters(text) > most;
