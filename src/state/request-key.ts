const characters = 'abcdefghijklmnopqrstuvwxyz0123456789';

/** The service carries out requests with the same key only once: a retry can't do it twice. */
export function newRequestKey(random: () => number): string {
  const letter = () => characters[Math.floor(random() * characters.length)];
  return `app-${Array.from({ length: 32 }, letter).join('')}`;
}
