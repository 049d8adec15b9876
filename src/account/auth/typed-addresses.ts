/**
 * An e-mail address as the service takes it: some keyboards write wide letters and signs, and what is pasted may bring
 * unseen marks.
 */
export const emailAddressOf = (text: string): string =>
  text
    .normalize('NFKC')
    .replace(/\p{Cf}/gu, '')
    .trim();

/**
 * A phone number as the service takes it, beside its country code. People paste it with blanks, unseen marks
 * and the code in front, and some keyboards write wide digits. What is no phone number stays as typed.
 */
export function phoneNumberOf(text: string, dialCode: string): string {
  const typed = text.normalize('NFKC').trim();
  const number = typed.replace(/[\s()\-\p{Cf}]/gu, '');
  if (!/^\+?\d+$/.test(number)) return typed;
  const dial = dialCode.replace(/\D/g, '');
  const prefix = [`+${dial}`, `00${dial}`].find((one) => number.startsWith(one)) ?? '';
  return number.slice(prefix.length);
}
