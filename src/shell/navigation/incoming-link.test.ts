/*
 * Lists addresses handed over by other apps with the in-app path each must lead to, or undefined
 * where the link is to be refused.
 */
import { expect, test } from 'vitest';
import { parseIncomingLink } from './incoming-link.ts';

const service = { primary: new URL('https://www.tavlo.test'), alternate: new URL('https://tavlo.test') };
/**
 * Four characters ten times make 40; the row that cuts off one has 39 and is refused.
 */
const token = 'Ab_-'.repeat(10);

// A bad image id still opens the search, just without the image, while a bad id elsewhere refuses
// the link. The rows with a port and with backslashes need a look at the raw text, since URL drops
// a default port and turns backslashes into slashes.
test.each([
  ['https://www.tavlo.test/search?image=abc_12', '/search?image=abc_12'],
  ['https://tavlo.test/search?image=a%20b', '/search'],
  [' HTTPS://Tavlo.test/u/alice?f=qr ', '/u/alice?f=qr'],
  ['https://tavlo.test/u/alice?f=mail', '/u/alice?f=direct'],
  ['https://tavlo.test/c/ABCDEFGHJK', '/c/abcdefghjk?f=direct'],
  ['https://tavlo.test/c/abcdefghjl', undefined],
  [`https://tavlo.test/plan/${token}`, `/plan/${token}`],
  [`https://tavlo.test/plan/${token.slice(1)}`, undefined],
  ['https://tavlo.test/artwork/9_a/', '/artwork/9_a'],
  ['https://tavlo.test/search/x', undefined],
  ['https://tavlo.test/u/alice/works', undefined],
  ['https://tavlo.test/', undefined],
  ['http://tavlo.test/u/alice', undefined],
  ['https://tavlo.test:443/u/alice', undefined],
  ['https://me@tavlo.test/u/alice', undefined],
  ['https://tavlo.test\\u\\alice', undefined],
  ['https://evil.test/u/alice', undefined],
  [`https://tavlo.test/u/alice?x=${'a'.repeat(490)}`, undefined],
])('%s leads to %s', (link, path) => {
  expect(parseIncomingLink(link, service)).toBe(path);
});
