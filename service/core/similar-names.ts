/** The name in lower case, without spaces and punctuation, which make no difference to readers. */
const bare = (name: string): string => name.toLowerCase().replace(/[\s\p{P}\p{S}]/gu, '');

/** Whether two names may mean the same: one contains the other, or only one of several characters differs. */
export function areSimilar(one: string, other: string): boolean {
  const [a, b] = [one, other].map(bare) as [string, string];
  const [short, long] = a.length < b.length ? [a, b] : [b, a];
  if (short.length > 1 && long.includes(short)) return true;
  const differing = [...long].filter((character, index) => character !== short[index]).length;
  return a === b || (short.length > 2 && short.length === long.length && differing === 1);
}
