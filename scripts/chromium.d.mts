/**
 * Types the browser lookups for TypeScript callers; undefined means none was found.
 */
export function findChromium(): string | undefined;
export function findWholeChromium(): string | undefined;
