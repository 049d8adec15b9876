import { countCharacters } from '../../ui/inputs/characters.ts';

export const longestPassword = 128;

/** From 0 for none to 4; under twelve characters nothing makes up for the length. */
export function passwordStrength(text: string): number {
  const length = countCharacters(text);
  if (length < 12) return Math.min(length, 1);
  const hasBothCases = /[a-z]/.test(text) && /[A-Z]/.test(text);
  const hasDigitAndSign = /\d/.test(text) && /[^\w\s]/.test(text);
  return Math.min(4, (hasBothCases ? 3 : 2) + Number(hasDigitAndSign) + Number(length >= 16));
}
