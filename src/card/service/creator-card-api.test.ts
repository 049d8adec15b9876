/*
 * Runs the card requests and the icon registry against a test client whose `phone` plays the
 * network: it answers with whatever `service` returns and keeps each request in `requests`. The
 * tests read what was sent from that list and what came back from the returned card or the
 * registry's signal. Replacing `phone.service` halfway lets a later request fail or succeed unlike
 * the first.
 */
import { expect, test } from 'vitest';
import { followOf } from '../../artwork/follows.ts';
import { testClient } from '../../net/test-client.ts';
import { CreatorCardApi } from './creator-card-api.ts';
import { PlatformIconRegistry, parsePlatformIcon } from './platform-icons.ts';

test('a card is asked for by its code before its name, and tells how the user stands to its owner', async () => {
  const card = { owner: { user_id: 8, username: '山岚' }, follow: { is_following: true } };
  const { client, phone } = await testClient(() => ({ json: { ok: true, card } }));
  const api = new CreatorCardApi(client);
  // An empty code is falsy, so the path falls back to the name; in the next call the code wins and
  // its slash becomes `%2F`, which keeps it one segment of the path.
  const shown = await api.fetchCard({ username: '山岚', code: '', source: 'qr' });
  await api.fetchCard({ username: '山岚', code: 'a/b', source: 'site' });
  expect(phone.requests.map(({ url }) => url.pathname)).toEqual([
    '/api/app/v1/creator/%E5%B1%B1%E5%B2%9A/card',
    '/api/app/v1/creator/code/a%2Fb/card',
  ]);
  expect([shown.source, shown.follow]).toEqual(['qr', followOf(client, 8)]);
  expect(followOf(client, 8).isFollowing.value).toBe(true);
});

// `changes` is spread over the card shallowly, so `stats: {}` replaces the whole object and
// `enabled` is gone. An `undefined` in the last column means that no request may go out.
test.each([
  ['a visit', {}, 'view', 0, { u: 'lin', e: 'view', b: 0, s: 'direct' }],
  ['a tap', {}, 'click', 4, { u: 'lin', e: 'click', b: 4, s: 'direct' }],
  ['a tap on a block without id', {}, 'click', 0, undefined],
  ['the owner', { is_owner: true }, 'view', 0, undefined],
  ['a card that does not count', { stats: {} }, 'view', 0, undefined],
] as const)('what is counted: %s', async (_name, changes, event, block, sent) => {
  const card = { owner: { username: 'lin' }, stats: { enabled: true }, ...changes };
  const { client, phone } = await testClient(() => ({ json: { ok: true, card } }));
  const api = new CreatorCardApi(client);
  const shown = await api.fetchCard({ username: 'lin', code: '', source: 'direct' });
  // Set only after the card has been fetched, so that just the hit fails; its rejection has to end
  // inside `recordHit`, which nobody awaits.
  phone.service = () => ({ fault: 'socket' });
  api.recordHit(shown, event, block);
  await new Promise((resolve) => setTimeout(resolve));
  // Request 0 fetched the card, so the hit, if there is one, is request 1.
  expect(phone.requests[1]?.json).toEqual(sent);
});

test('signs of platforms are read with all their faults', () => {
  expect(parsePlatformIcon({})).toBeUndefined();
  expect(parsePlatformIcon([])).toBeUndefined();
  expect(parsePlatformIcon({ viewbox: [1, 2, 3], url: '/x.png' })).toMatchObject({
    viewBox: [0, 0, 24, 24],
    paths: [],
  });
  // `'2'` counts as the number 2, while `'x'` ends the command and drops the 4 behind it. A
  // command without a leading string, as `[]` and `[5]`, vanishes entirely.
  const ops = [['M', 1, '2', 'x', 4], [], [5], ['Z']];
  const icon = parsePlatformIcon({
    viewbox: ['0', '0', '32', '32'],
    paths: [{ fill: '#fff', even_odd: 1, ops }, 3],
  });
  expect(icon).toMatchObject({
    viewBox: [0, 0, 32, 32],
    paths: [{ colour: '#fff', evenOdd: false, commands: [['M', 1, 2], ['Z']] }],
  });
});

test('signs are fetched once; after a failure the next card asks again', async () => {
  const { client, phone } = await testClient(() => ({ fault: 'socket' }));
  const registry = new PlatformIconRegistry();
  await registry.loadPlatformIconsOnce(client);
  expect(registry.icons.value.size).toBe(0);
  const icons = { weibo: { url: '/weibo.png' }, empty: { tint: 'white' }, wrong: 3 };
  phone.service = () => ({ json: { ok: true, icons } });
  // The second call comes while the first is still loading and gets the same promise. The call
  // after them finds a filled map and returns without a request.
  await Promise.all([registry.loadPlatformIconsOnce(client), registry.loadPlatformIconsOnce(client)]);
  const asked = phone.requests.length;
  await registry.loadPlatformIconsOnce(client);
  expect([...registry.icons.value.keys()]).toEqual(['weibo']);
  expect(phone.requests).toHaveLength(asked);
});
