import { parseUrl } from '../platform/parse-url.ts';
import type { JsonObject } from '../values/json.ts';

/** Checks a path before the app opens it. Returns the text itself, or `undefined`. */
export function validateInAppPath(text: string | null | undefined): string | undefined {
  if (!text?.startsWith('/') || text.length > 2048) return undefined;
  if (text.startsWith('//') || hasForbiddenCharacter(text)) return undefined;
  return text;
}

/** Checks the path of a request that a reply asks for: the user's token may only go to the service's API. */
export function validateApiPath(text: string): string | undefined {
  const path = validateInAppPath(text) ?? '';
  return parseUrl(path, 'https://in-app.invalid')?.pathname.startsWith('/api/') ? path : undefined;
}

/** An address with control characters, blanks or backslashes is never opened. */
export function hasForbiddenCharacter(text: string): boolean {
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    if (code <= 32 || code === 92 || code === 127) return true;
  }
  return false;
}

/** The path that an error reply names under the key, or the built-in one. */
export function inAppPathOr(details: JsonObject, key: string, fallback: string): string {
  const value = details[key];
  return (typeof value === 'string' && validateInAppPath(value)) || fallback;
}
