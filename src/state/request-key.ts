const characters = 'abcdefghijklmnopqrstuvwxyz0123456789';

/** Under each key the service does a thing at most once, however often it is asked. */
export function newRequestKey(random: () => number): string {
  const letter = () => characters[Math.floor(random() * characters.length)];
  return `app-${Array.from({ length: 32 }, letter).join('')}`;
}
