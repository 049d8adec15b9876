import { ApiError } from '../net/api-error.ts';

interface City {
  readonly code: string;
  readonly name: string;
}

/** Compare cities by their codes: the service names the same city differently in lists and in searches. */
export const codesOf = (cities: readonly City[]): readonly string[] => cities.map(({ code }) => code);

/** The cities of these codes, each once, as far as they are `known`. */
export function citiesOf<T extends City>(codes: readonly string[], known: readonly T[]): readonly T[] {
  const byCode = new Map(known.map((city) => [city.code, city]));
  return [...new Set(codes)].flatMap((code) => byCode.get(code) ?? []);
}

/**
 * The city whose name the user typed without picking a search result. Throws when no city matches, or several do;
 * `undefined` for an empty text.
 */
export async function typedCity<T extends City>(
  text: string,
  find: (text: string) => Promise<readonly T[]>,
): Promise<T | undefined> {
  const typed = text.trim();
  if (!typed) return undefined;
  const found = await find(typed);
  const named = found.filter(({ name }) => name === typed || name === `${typed}市`);
  const [city, ...others] = named.length > 0 ? named : found;
  if (city && others.length === 0) return city;
  const problem = city
    ? `“${typed}”不止一个城市，请在搜索结果里选一个。`
    : `没有找到“${typed}”，请换个名称，或清空后再保存。`;
  throw new ApiError(400, 'city_unclear', problem);
}
