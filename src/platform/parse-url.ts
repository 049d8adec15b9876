/** Null for what is no address. Like `URL.parse`, which browsers have only since 2024. */
export function parseUrl(text: string | URL, base?: string | URL): URL | null {
  try {
    return new URL(text, base);
  } catch {
    return null;
  }
}
