/*
 * Plays two accounts that share queues of pictures, and the ways into a queue from a work, the
 * bell, an order or a link. `hand` wraps a page in a few helpers, so that two people can act in
 * turn within one test. A change by one is not expected on the other's open page until `pullDown`
 * asks for it, so the tests pull before they look. Most checks are polls, as the page shows a
 * change some time after the tap. The waits between the steps keep a key or a pull from reaching
 * the page before.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { inFront, pullDown, seen, signInAsGuest, startTavlo } from './tavlo.ts';

const partner = '13800138009';

/** Finds and taps the controls of the queues. */
function hand(page: Page) {
  const on = (id: string) => seen(page, id).first();
  /** The pictures of a section, in their order. */
  const pictures = (type: string) =>
    on(`rq-section-${type}`)
      .locator('[data-testid^="rq-item-"]')
      .evaluateAll((tiles) =>
        tiles.map((tile) => Number(tile.dataset.testid?.slice(-4))).sort((a, b) => a - b),
      );
  // Starts from the tab bar and ends when the queue's own page is there.
  const open = async (queue = 303) => {
    await on('tab-miniApps').tap();
    await on('more-tile-reference_queues').tap();
    await on(`rq-queue-${queue}`).tap();
    await on('rq-detail').waitFor();
  };
  return { page, on, tap: (id: string) => on(id).tap(), pictures, open };
}

test('two people who share a queue see each other’s changes, and lose none of them', async () => {
  const { openApp } = await startTavlo();
  // Here the partner's account owns the queue and the default account is the guest; in the two
  // tests after this one it is the other way round.
  const owner = hand(await openApp({ account: partner, width: 360 }));
  const member = hand(await openApp({ width: 360 }));
  await Promise.all([owner.open(), member.open()]);
  // Pictures are told by the last four digits of their ids as a number: 202609180014 gives 14.
  await expect.poll(() => member.pictures('pose')).toEqual([12, 14, 24]);

  // Both have the editor open: one takes a picture out, the other changes a type and the name.
  await owner.tap('rq-edit');
  // Both editors must be open before either saves, so that the member still has picture 14 in his
  // when it is taken out.
  await member.tap('rq-edit');
  await owner.tap('rq-remove-202609180014');
  await owner.tap('rq-edit-save');
  await expect.poll(() => owner.pictures('pose')).toEqual([12, 24]);
  await member.tap('rq-type-202609180024-composition');
  await member.on('rq-name').fill('两个人的春天');
  await member.tap('rq-edit-save');
  // 24 has moved to the other section, and 14 has not come back, although the member's editor was
  // opened with it. A save that wrote his whole list would have returned it.
  await expect.poll(() => member.pictures('pose')).toEqual([12]);
  expect(await member.pictures('composition')).toEqual([24, 25, 26]);

  // The editor must have given way to the queue before the page is pulled.
  await owner.on('rq-pill-all').waitFor();
  await pullDown(owner.page, 240);
  await expect.poll(() => owner.pictures('composition')).toEqual([24, 25, 26]);
  expect(await owner.on('rq-detail').innerText()).toContain('两个人的春天');

  // The list behind has followed, and a deleted queue is gone for both.
  await owner.page.keyboard.press('Escape');
  await expect.poll(() => owner.on('rq-queue-303').innerText()).toMatch(/两个人的春天\s+6 张/);
  await owner.tap('rq-queue-303');
  await owner.tap('rq-edit');
  await owner.tap('rq-delete');
  await owner.tap('rq-delete-ok');
  await owner.on('rq-list').waitFor();
  await expect.poll(() => owner.page.getByTestId('rq-queue-303').count()).toBe(0);
  // The member still has the deleted queue open, and learns of it by pulling.
  await pullDown(member.page, 240);
  await member.page.getByText('这个例图队列不存在，或不再和你共享。').first().waitFor();
});

test('a fan who is let into a queue adds to it, until the owner takes him out again', async () => {
  const { openApp } = await startTavlo();
  const owner = hand(await openApp({ width: 360 }));
  await owner.open(302);
  await owner.tap('rq-share');
  await owner.tap('rq-fan-1010');
  await expect.poll(() => owner.on('rq-fan-1010').innerText()).toBe('已共享');
  await owner.page.keyboard.press('Escape');
  // The queue's page must be back in front before the fan's part begins.
  await expect.poll(() => owner.on('rq-detail').innerText()).toContain('已共享');

  const fan = hand(await openApp({ account: partner, width: 360 }));
  await fan.open(302);
  await fan.tap('rq-edit');
  await fan.tap('rq-add-lighting');
  // Looked up at each tap: the tile tapped first is then pressed and no longer matches, so
  // `first()` gives the next one and two different pictures are picked.
  const tiles = fan.on('rq-picker').locator('[aria-pressed="false"]');
  await tiles.first().tap();
  await tiles.first().tap();
  await fan.tap('rq-picker-add');
  await expect.poll(() => fan.pictures('lighting')).toHaveLength(2);
  await pullDown(owner.page, 240);
  await expect.poll(() => owner.pictures('lighting')).toHaveLength(2);
  // Back leads past the picker to where the queue was opened.
  await fan.page.keyboard.press('Escape');
  await expect.poll(() => fan.on('rq-queue-302').innerText()).toContain('5 张');
  // The fan goes back in, so that he has the queue open when he is taken out of it.
  await fan.tap('rq-queue-302');

  await owner.tap('rq-share');
  await owner.tap('rq-fan-1010');
  // Taking a fan out has to be confirmed, while letting him in took a single tap.
  await owner.tap('confirm-ok');
  await expect.poll(() => owner.on('rq-fan-1010').innerText()).toBe('共享');
  await fan.on('rq-pill-all').waitFor();
  await pullDown(fan.page, 240);
  await fan.page.getByText('这个例图队列不存在，或不再和你共享。').first().waitFor();
});

test('a queue that is shared takes no room, and is found in the bell and in new orders', async () => {
  const { openApp } = await startTavlo();
  const owner = hand(await openApp({ width: 360 }));
  const quota = () => owner.on('rq-quota').innerText();
  await owner.open(302);
  // The quota stands on the list, so the queue is closed before it is read, here and after the
  // sharing.
  await owner.page.keyboard.press('Escape');
  await expect.poll(quota).toContain('已用 4 / 5');
  await owner.tap('rq-queue-302');
  await owner.tap('rq-share');
  await owner.tap('rq-fan-1010');
  await expect.poll(() => owner.on('rq-fan-1010').innerText()).toBe('已共享');
  await owner.page.keyboard.press('Escape');
  await expect.poll(() => owner.on('rq-detail').innerText()).toContain('已共享');
  await owner.page.keyboard.press('Escape');
  // Shared, the queue no longer counts for its owner: 4 − 1 = 3.
  await expect.poll(quota).toContain('已用 3 / 5');

  const fan = hand(await openApp({ account: partner, width: 360 }));
  await fan.tap('top-bell');
  const notice = fan.page.getByTestId('notification-row');
  await notice.filter({ hasText: '把例图队列「展馆外景参考」共享给了你' }).first().tap();
  await expect.poll(() => fan.on('rq-detail').innerText()).toContain('展馆外景参考');
  await fan.page.keyboard.press('Escape');
  // The notice opened the queue directly, yet back leads to the list first. Without this wait the
  // second Escape could come too early.
  await fan.on('rq-list').waitFor();
  await fan.page.keyboard.press('Escape');
  for (const id of ['tab-miniApps', 'more-tile-bookings', 'bk-intro-ok', 'bk-menu', 'bk-nav-home']) {
    await fan.tap(id);
  }
  await fan.tap('bk-home-new-event');
  await fan.page.getByLabel('标题', { exact: true }).filter({ visible: true }).fill('展馆外拍');
  await fan.tap('bk-event-save');
  await fan.tap('bk-event-new');
  // The label is matched whole, so it also proves that the order marks the queue as one shared
  // with this account.
  await fan.on('bk-order-queue-null').selectOption({ label: '展馆外景参考（共享给我）' });
  await fan.on('bk-queue-open').waitFor();
});

test('a plan goes round by its link, as it is typed, until another link takes its place', async () => {
  const { openApp, host, messages } = await startTavlo({ switches: { guest_browse: true } });
  const owner = hand(await openApp({ as: 'guest', width: 360 }));
  await owner.tap('tab-miniApps');
  await signInAsGuest(owner.page);
  await owner.tap('more-tile-reference_queues');
  await owner.tap('rq-queue-303');
  await owner.tap('rq-plan');
  // `sp-save` is not tapped in this test: the link has to show the note as it stands in the form.
  await owner.on('sp-notes').fill('早上六点在南门集合');
  await owner.tap('sp-share');
  await owner.tap('sp-share-create');
  const link = await owner.on('sp-share-link').innerText();

  // The link is opened twice, by the app and by a plain browser page, and both must show the note
  // without signing in.
  const guest = await openApp({ as: 'guest', width: 360, path: `?link=${link}` });
  await guest.getByText('早上六点在南门集合').waitFor();
  const browser = await guest.context().newPage();
  const address = `http://localhost:${host.port + 1}${new URL(link).pathname}`;
  await browser.goto(address);
  await browser.getByText('早上六点在南门集合').waitFor();

  await owner.tap('sp-share-create');
  // Waits for the new link. Before that the old one might still be good, and the reload would
  // prove nothing.
  await expect.poll(() => owner.on('sp-share-link').innerText()).not.toBe(link);
  await browser.reload();
  await browser.getByText('这个分享链接已失效。').waitFor();
  const late = await openApp({ as: 'guest', path: `?link=${link}` });
  await late.getByText('这个分享链接已失效。').waitFor();
  // A path such as `/a/b` splits into an empty part, `a` and `b`, so index 2 is the last part of
  // the link. It must not turn up in what `messages` has gathered.
  expect(messages.join()).not.toContain(new URL(link).pathname.split('/')[2]);
});

test('a work waits for the queue that is made for it, and joins that', async () => {
  const { openApp } = await startTavlo();
  const work = '202609180014';
  const page = await openApp({ path: `?link=https://www.tavlo.test/artwork/${work}`, width: 360 });
  const on = (id: string) => inFront(page, id);
  // These taps lead from the work to the management of queues, with the work still waiting to be
  // added.
  for (const id of ['detail-expand', 'detail-queue', 'queue-manage']) await on(id).tap();

  // On a keyboard, the form takes the focus and gives it back.
  await on('rq-create-open').press('Enter');
  // Typed without a tap on the field, so the text arrives only if the form took the focus.
  await page.keyboard.type('不要了');
  await page.getByRole('button', { name: '取消' }).press('Enter');
  // Opens the form again, provided that the cancelled one gave the focus back to the button.
  // Otherwise the next name would go nowhere.
  await page.keyboard.press('Enter');
  await page.keyboard.type('雨天');
  await page.keyboard.press('Enter');

  // Each tool leads back to the one before.
  await on('rq-edit').tap();
  await on('rq-add-pose').tap();
  // Any picture but the work itself: the queue must not hold it yet when the work joins at the
  // end.
  await on('rq-picker').locator(`[data-testid^=masonry-]:not([data-testid$="${work}"])`).first().tap();
  await on('rq-picker-add').tap();
  await on('rq-section-pose').waitFor();
  // One step back goes from the new queue to the list, and the next to the choice of a queue for
  // the work.
  await on('feature-back').tap();
  await on('rq-list').waitFor();
  await on('feature-back').tap();
  // The 1 is the picture just added. Tapping the new queue here puts the waiting work into it and
  // leads back to the work.
  await page.getByRole('button', { name: /^雨天\s*1$/ }).tap();
  await page.getByText('已加入「雨天」').waitFor();
  await on('detail-queue').waitFor();
});
