/**
 * Browsers share cookies between all programs on localhost. This prefix keeps those of the web pages apart
 * from the others.
 */
export const cookiePrefix = (port: string) => `tavlo${port}.`;

/**
 * Changes a cookie that the service or a page sets for the host's origin. Also sent to the pages as text, so
 * it may use nothing from outside itself.
 */
export function toBrowserCookie(cookie: string, prefix: string, isSecure: boolean): string {
  const [pair = '', ...attributes] = cookie.split(';').map((part) => part.trim());
  // All cookies get the path "/": one can only be deleted by the path that it was set for.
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

/** The headers that delete all these cookies, including those that scripts can't see. */
export const clearingCookies = (header: string | undefined, prefix: string): string[] =>
  [...readCookies(header, prefix).keys()].map((name) => `${prefix}${name}=; Path=/; Max-Age=0`);
