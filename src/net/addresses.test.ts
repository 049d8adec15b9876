/*
 * Checks with good and bad examples which addresses and start-up values the app accepts: paths
 * inside the app, media links, links given to others, the start-up configuration and package
 * downloads. Cases that depend on the service's hosts take `hosts` from a new `testClient`; the
 * others call the functions directly.
 */
import { expect, test } from 'vitest';
import { validateInAppPath } from './in-app-path.ts';
import { isNewerThanAppVersion, isTrustedApkDownloadUrl, parseStartupConfig } from './startup-config.ts';
import { testClient } from './test-client.ts';

// The limit of 2048 characters includes the leading slash: 1 + 2047 passes, 1 + 2048 does not.
// Paths that begin with `//` or `/\` are refused because URL parsers read both as the start of
// another host.
test.each([
  ['/搜索?q=1#a', true],
  [`/${'a'.repeat(2047)}`, true],
  [`/${'a'.repeat(2048)}`, false],
  ['search', false],
  ['//evil.test/x', false],
  ['/\\evil.test', false],
  ['/a b', false],
  ['/a\tb', false],
  ['', false],
])('in-app path %j: %j', (path, isValid) => {
  expect(validateInAppPath(path)).toBe(isValid ? path : undefined);
});

// A port belongs to the origin: `img.test` passes with 8443 alone. 443 is the default of https, so
// it changes nothing and vanishes from the result.
test.each([
  ['https://www.tavlo.test/a.jpg', 'https://www.tavlo.test/a.jpg'],
  ['https://TAVLO.test:443/a.jpg', 'https://tavlo.test/a.jpg'],
  ['/media/a.jpg?w=1#x', 'https://www.tavlo.test/media/a.jpg?w=1#x'],
  ['https://img.test:8443/a.jpg', 'https://img.test:8443/a.jpg'],
  ['https://img.test/a.jpg', undefined],
  ['https://path.test/a.jpg', undefined],
  ['https://www.tavlo.test:8443/a.jpg', undefined],
  ['https://evil.test/a.jpg', undefined],
  ['https://user@www.tavlo.test/a.jpg', undefined],
  ['https://@www.tavlo.test/a.jpg', undefined],
  ['https:www.tavlo.test/a.jpg', undefined],
  ['http://www.tavlo.test/a.jpg', undefined],
  ['https://www.tavlo.test/a b.jpg', undefined],
])('link %j leads to %j', async (link, expected) => {
  const { hosts } = await testClient();
  // Spaces around an entry do no harm, but one with a folder is not a bare origin and allows
  // nothing from `path.test`.
  hosts.mediaOrigins = [' https://img.test:8443 ', 'https://path.test/folder'];
  expect(hosts.parseTrustedUrl(link)?.href).toBe(expected);
});

// Links to the service's own site come out on the host without `www`, with query and fragment
// kept. Everything else is returned as it was.
test.each([
  ['/style/TV-1', 'https://tavlo.test/style/TV-1'],
  [' https://www.tavlo.test/u/a?f=qr#x ', 'https://tavlo.test/u/a?f=qr#x'],
  ['//evil.test/x', '//evil.test/x'],
  ['/\\evil.test/x', '/\\evil.test/x'],
  ['https://evil.test/x', 'https://evil.test/x'],
  ['mailto:a@tavlo.test', 'mailto:a@tavlo.test'],
  ['', ''],
])('link %j is given to others as %j', async (link, expected) => {
  const { hosts } = await testClient();
  expect(hosts.canonicalSiteUrl(link)).toBe(expected);
});

test('odd start-up values fall back, a doubtful package is dropped', async () => {
  const good = { version: ' 1.2 ', url: 'https://tavlo.test/x', sha256: 'A'.repeat(64), size: 5 };
  // `'no'` is not a boolean and doesn't count as false: an update is required, as the minimum 1.2
  // is newer than the app. `update_available` is a real `false` and holds although version 9 is
  // newer still.
  const config = parseStartupConfig({
    features: { a: true, guest_browse: 1 },
    min_version: '1.2',
    update_required: 'no',
    latest_version: 9,
    update_available: false,
    media_origins: [' https://img.test ', '', 4],
    package: good,
  });
  expect(config).toMatchObject({
    features: { a: true, guest_browse: false },
    updateRequired: true,
    updateAvailable: false,
    latestVersion: '9',
    mediaOrigins: ['https://img.test'],
    updatePackage: { version: '1.2', sha256: 'a'.repeat(64) },
  });
  // Each change spoils one field of a good package, and one is enough to drop the whole package.
  for (const change of [
    { size: 0 },
    { size: '5' },
    { sha256: 'a' },
    { version: '1.2.3.4.5' },
    { url: 'x' },
  ]) {
    expect(parseStartupConfig({ package: { ...good, ...change } }).updatePackage).toBeUndefined();
  }
  const newer = ['1.01.12', '1.2', '2', '1.1.11', '1.01.11.0', '1.01.10', '1.2-beta', ''].filter(
    isNewerThanAppVersion,
  );
  expect(newer).toEqual(['1.01.12', '1.2', '2']);
});

test('the app installs packages from the service alone', async () => {
  const { hosts } = await testClient();
  const path = '/app/download/android/tavlo-1.01.12.apk';
  const trusted = (url: string) => isTrustedApkDownloadUrl(hosts, new URL(url));
  expect([`https://tavlo.test:443${path}`, `https://www.tavlo.test${path}?a=1`].every(trusted)).toBe(true);
  // Each address breaks one condition. The last differs in the version's spelling alone: `1.1.12`
  // is not accepted for `1.01.12`, although the two compare as equal numbers.
  const refused = [
    `http://tavlo.test${path}`,
    `https://tavlo.test:8443${path}`,
    `https://a@tavlo.test${path}`,
    `https://tavlo.test${path}#x`,
    `https://tavlo.test${path}/`,
    `https://evil.test${path}`,
    'https://tavlo.test/app/download/android/tavlo-1.1.12.apk',
  ];
  expect(refused.filter(trusted)).toEqual([]);
});
