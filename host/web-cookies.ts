/**
 * The web pages' cookies lie in the browser under names of their own: a browser keeps one jar for all
 * programs on localhost, and none of them may read, lose or be sent the others' cookies.
 */
export const cookiePrefix = (port: string) => `tavlo${port}.`;

/** A cookie as the service or a page sets it, as this browser is to keep it. Also runs inside the pages. */
export function toBrowserCookie(cookie: string, prefix: string, isSecure: boolean): string {
  const [pair = '', ...attributes] = cookie.split(';').map((part) => part.trim());
  // All lie at the root, where they can be found again to clear them.
  const kept = attributes.filter((one) => !/^(domain|path|secure|partitioned|samesite)(=|$)/i.test(one));
  const strictness = attributes.some((one) => /^samesite=strict$/i.test(one)) ? 'Strict' : 'Lax';
  const own = ['Path=/', `SameSite=${strictness}`, ...(isSecure ? ['Secure'] : [])];
  return [prefix + pair, ...kept, ...own].join('; ');
}

/** The cookies of a request, by the names that the service knows. */
export function readCookies(header: string | undefined, prefix: string): Map<string, string> {
  const cookies = new Map<string, string>();
  for (const cookie of (header ?? '').split(/; */)) {
    const [name = '', ...value] = cookie.split('=');
    if (name.startsWith(prefix)) cookies.set(name.slice(prefix.length), value.join('='));
  }
  return cookies;
}

/** What removes all of them, those that no script sees included. */
export const clearingCookies = (header: string | undefined, prefix: string): string[] =>
  [...readCookies(header, prefix).keys()].map((name) => `${prefix}${name}=; Path=/; Max-Age=0`);
