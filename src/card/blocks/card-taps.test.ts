/*
 * Checks what taps on a card's links and its follow button cause: addresses opened, texts copied,
 * messages shown and requests sent. openCard builds a card with a single link and an app whose
 * service gives a prepared answer, and records opened addresses instead of leaving the page. The
 * messages module is replaced by one that keeps the texts in `said` and the last message's action
 * in `offered`. Requests and answers run in the background, so the tests wait for their effects.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { TestAnswer } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import type { JsonObject } from '../../values/json.ts';
import { CardView } from '../model/card-view.ts';
import { followCardOwner, tapCardLink, tapCardSign } from './card-taps.ts';

// Vitest moves this call above the imports. That works with the variables declared below, because
// they are touched only when a message is shown.
vi.mock('../../ui/layers/messages.tsx', () => ({
  showSnackMessage: (text: string, { action }: { action?: { onTap: () => void } } = {}) => {
    said.push(text);
    offered = action?.onTap;
  },
  // The default message also applies when undefined is passed, as tapCardLink does for a contact
  // without a QR code.
  copyTextWithSnack: (clipboard: { writeText(text: string): unknown }, text: string, message = '已复制') => {
    clipboard.writeText(text);
    said.push(message);
  },
}));
const said: string[] = [];
let offered: (() => void) | undefined;
// Empties the array in place, since the replaced module keeps writing to this same one.
beforeEach(() => void said.splice(0));

async function openCard(config: JsonObject, answer?: () => TestAnswer) {
  const { app, phone } = await testApp(answer);
  const opened: string[] = [];
  // push returns the new length, so this notes the address and answers true, as if it had been
  // opened.
  const openExternalUri = async (url: URL) => opened.push(url.href) > 0;
  const card = new CardView({
    owner: { username: 'lin', user_id: 7 },
    stats: { enabled: true },
    socials: [{ id: 4, config }],
  });
  const scope = { ...app, openExternalUri };
  const tap = () => tapCardLink(scope, card, card.socials[0]!);
  const sent = () => phone.requests.map(({ method, url }) => `${method} ${url.pathname}`);
  return { card, app: scope, phone, opened, tap, sent };
}

// A path is completed with the service's own host. Other schemes, and text without a scheme, open
// nothing. A link of kind "show" never falls back to its address, even when its text is empty. The
// tap is counted in each case.
test.each([
  [{ href: 'https://a.test/x' }, 'https://a.test/x'],
  [{ href: '', web_url: 'mailto:lin@a.test' }, 'mailto:lin@a.test'],
  [{ href: '/u/other?f=qr' }, 'https://www.tavlo.test/u/other?f=qr'],
  [{ href: 'javascript:alert(1)' }, undefined],
  [{ href: 'tel:110' }, undefined],
  [{ href: 'a.test' }, undefined],
  [{ link_kind: 'show', copy_value: '', href: 'https://a.test' }, undefined],
])('a tap on a link with %j opens %s, and is counted', async (config, address) => {
  const { phone, opened, tap } = await openCard(config);
  tap();
  expect(opened).toEqual(address ? [address] : []);
  await vi.waitFor(() => expect(phone.requests[0]?.json).toEqual({ u: 'lin', e: 'click', b: 4, s: 'site' }));
  expect(phone.copied).toEqual([]);
});

test('a hidden contact is asked for by the first tap and copied by the next', async () => {
  const items = [{ block_id: 4, copy: 'lin_photo', qr_login: true }];
  const { card, phone, tap, sent } = await openCard({ contact_locked: true, copy_value: 'no' }, () => ({
    json: { ok: true, items },
  }));
  tap();
  // The second tap comes before the answer and must not load the contacts again. Both taps are
  // still counted, which is why only the requests for contacts are filtered out below.
  tap();
  await vi.waitFor(() => expect(card.revealed.value).toBeDefined());
  expect(sent().filter((request) => request === 'GET /u/lin/contacts')).toHaveLength(1);
  // What gets copied is the contact from the answer, not the "no" in the link's own settings.
  tap();
  await vi.waitFor(() => expect(phone.copied).toEqual(['lin_photo']));
  expect(said).toEqual(['已显示联系方式', '微信号已复制；登录后可以查看二维码']);
});

test.each([
  ['lin_photo', '已显示联系方式：lin_photo', ['lin_photo']],
  [undefined, '已显示联系方式', []],
])('the message shows the contact %s of an icon, and copies it', async (copy, message, copied) => {
  const items = copy ? [{ block_id: 4, copy }] : [];
  const { app, card, phone } = await openCard({ contact_locked: true }, () => ({
    json: { ok: true, items },
  }));
  tapCardSign(app, card, card.socials[0]!);
  await vi.waitFor(() => expect(card.revealed.value).toBeDefined());
  expect(said).toEqual([message]);
  // Tapping the message's action runs the link's tap again, now with the contact at hand. If the
  // answer held none, nothing is copied.
  offered?.();
  await vi.waitFor(() => expect(phone.copied).toEqual(copied));
});

test('following that fails is undone; only an open card says so', async () => {
  const { card, app } = await openCard({}, () => ({ status: 500, json: { ok: false, message: 'Oops' } }));
  await followCardOwner(app, card);
  expect([card.follow.isFollowing.value, said]).toEqual([false, ['操作失败，请稍后重试']]);
  // Closing the card silences the message but not the undoing: the state is false again, and
  // `said` still holds only the first failure.
  card.close();
  await followCardOwner(app, card);
  expect([card.follow.isFollowing.value, said.length]).toEqual([false, 1]);
});
