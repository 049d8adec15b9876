/*
 * Runs scanned texts through `scannedLinkToAppRoute` and compares the path, or `undefined` where
 * the text must lead nowhere. Many refused rows differ from an accepted one in a single detail.
 */
import { expect, test } from 'vitest';
import { scannedLinkToAppRoute } from './scanned-link.ts';

const service = { primary: new URL('https://www.tavlo.test'), alternate: new URL('https://tavlo.test') };
const token = 'Ab_-'.repeat(10);
/**
 * The longest text that is accepted: 29 characters before the filling and 483 in it make 512. The
 * table also tries it with one more.
 */
const longest = `https://tavlo.test/u/alice?x=${'a'.repeat(483)}`;

// Accepted links come out in one form: card codes in lower case, style codes in upper case, and
// `f=qr` in place of any other query on cards and users.
test.each([
  ['https://tavlo.test/c/ABCDEFGHJK', '/c/abcdefghjk?f=qr'],
  ['https://tavlo.test/c/abcdefghj0', undefined],
  [' https://WWW.tavlo.test//u/alice/?f=mail ', '/u/alice?f=qr'],
  ['https://tavlo.test/style/tv-0a1b-2c3d', '/style/TV-0A1B-2C3D'],
  ['https://tavlo.test/style/TV-0A1B-2C3U', undefined],
  ['https://tavlo.test/artwork/9_a', '/artwork/9_a'],
  ['https://tavlo.test/profile/12', '/profile/12'],
  ['https://tavlo.test/profile/alice', undefined],
  [`https://tavlo.test/plan/${token}`, `/plan/${token}`],
  ['https://tavlo.test/search?image=abc', '/search?image=abc'],
  ['https://tavlo.test/search', undefined],
  ['https://tavlo.test/mini-apps/reference-queues/7', '/mini-apps/reference-queues/7'],
  ['https://tavlo.test/mini-apps/reference-queues', undefined],
  ['https://tavlo.test/constructor/1', undefined],
  ['https://tavlo.test/u/%61lice%2Fx', undefined],
  ['https://tavlo.test/u/alice/works', undefined],
  ['https://tavlo.test', undefined],
  ['http://tavlo.test/u/alice', undefined],
  ['https://tavlo.test:443/u/alice', undefined],
  ['https://me@tavlo.test/u/alice', undefined],
  ['https://tavlo.test\\u\\alice', undefined],
  ['https://tavlo.test.evil.test/u/alice', undefined],
  ['https://tavlo.test/u/al ice', undefined],
  [longest, '/u/alice?f=qr'],
  [`${longest}a`, undefined],
  ['', undefined],
])('%s leads to %s', (text, path) => {
  expect(scannedLinkToAppRoute(text, service)).toBe(path);
});
