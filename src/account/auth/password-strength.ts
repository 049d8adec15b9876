import { countCharacters } from '../../ui/inputs/characters.ts';
import { shortestPassword } from './password-length.ts';

/** From 0 for an empty password to 4. One that is too short gets 1 at most, whatever it consists of. */
export function passwordStrength(text: string): number {
  const length = countCharacters(text);
  if (length < shortestPassword.whenNewOrForgotten) return Math.min(length, 1);
  const hasBothCases = /[a-z]/.test(text) && /[A-Z]/.test(text);
  const hasDigitAndSign = /\d/.test(text) && /[^\w\s]/.test(text);
  return Math.min(4, (hasBothCases ? 3 : 2) + Number(hasDigitAndSign) + Number(length >= 16));
}
