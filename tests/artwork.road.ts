/*
 * Drives the built app in a browser through the life of a work: liked and followed by a visitor,
 * then changed and deleted by its owner, and liked by a guest who signs in on the way. Each test
 * starts its own Tavlo and opens its pages from it. What one account does is checked by what
 * another, or a later view, shows.
 */
import { fileURLToPath } from 'node:url';
import type { Page } from 'playwright';
import { test } from 'vitest';
import { demoAccount } from '../service/accounts/samples.ts';
import { seen, startTavlo } from './tavlo.ts';

const diagram = fileURLToPath(new URL('../service/samples/202609180001-thumb.webp', import.meta.url));
const linkTo = (imageId: string) => `?link=https://www.tavlo.test/artwork/${imageId}`;

/** Finds controls by their test ids. */
function hand(page: Page) {
  const on = (id: string | RegExp) => seen(page, id);
  return {
    on,
    // A pattern such as /^masonry-/ matches many controls, and a tap on several would be an error,
    // so the first one is taken.
    tap: (id: string | RegExp) => on(id).first().tap(),
    says: (id: string, text: string) => on(id).getByText(text).first().waitFor(),
  };
}

test('two people agree on a work, and what its owner changes shows everywhere', async () => {
  const { openApp } = await startTavlo();
  const visitor = await openApp({ account: '13800138008' });
  const { on, tap, says } = hand(visitor);
  await tap('tab-ranking');
  const tile = on(/^masonry-/).first();
  // The id in the tile's test id leads the owner to this same work by link.
  const imageId = (await tile.getAttribute('data-testid'))!.replace('masonry-', '');
  await tile.tap();
  await tap('detail-expand');
  // The button's text holds more than the number, so all but digits are dropped. Later counts are
  // relative to this one.
  const likes = Number.parseInt((await on('detail-like').innerText()).replace(/\D/g, ''), 10);
  await tap('detail-like');
  await says('detail-like', `${likes + 1}`);
  await tap('detail-follow');
  await says('detail-follow', '已关注');
  await tap('detail-close');
  // Both conditions must hold for one element: the tile of this work, now offering to take the
  // like back.
  await visitor.getByTestId(`tile-like-${imageId}`).and(visitor.getByLabel('取消点赞')).waitFor();

  const owner = hand(await openApp({ path: linkTo(imageId) }));
  await owner.tap('detail-expand');
  // The visitor's like raises the owner's count, but the owner's own button still offers a like.
  await owner.says('detail-like', '点赞');
  await owner.says('detail-like', `${likes + 1}`);
  await owner.tap('detail-queue');
  await owner.tap(/^queue-\d/);
  await owner.on('snack-message').getByText('已加入').waitFor();
  await owner.tap('admin-lighting-delete');
  await owner.tap('lighting-delete-confirm');
  await owner.says('tool-lighting', '上传灯位图');
  await owner.tap('tool-lighting');
  // The wait begins before the tap, as the chooser may open during it.
  const chooser = owner.on('source-gallery').page().waitForEvent('filechooser');
  await owner.tap('source-gallery');
  await (await chooser).setFiles(diagram);
  await owner.on('snack-message').getByText('灯位图已保存').waitFor();
  await owner.on('admin-lighting-replace').waitFor();
  await owner.tap('admin-delete');
  await owner.tap('delete-confirm');
  await owner.on('snack-message').getByText('图片已删除').waitFor();
  await owner.on('detail-close').waitFor({ state: 'detached' });

  // A fresh load makes the visitor ask for the work after its deletion.
  await visitor.goto(visitor.url() + linkTo(imageId));
  await visitor.getByText('作品不存在或已删除。').first().waitFor();
});

test('a guest signs in for a like, which is done; the next work shows their own', async () => {
  const { openApp } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest' });
  const { on, tap, says } = hand(page);
  await tap('tab-ranking');
  await tap(/^masonry-/);
  await on('detail-expand').getByText('林夏').waitFor();
  await tap('detail-mbar-like');
  await tap('guest-login-go');
  await on('login-account').fill(demoAccount.account);
  await on('login-password').fill(demoAccount.password);
  await tap('login-agree');
  await tap('login-submit');
  await tap('detail-expand');
  // The like tapped before signing in is done without a second tap.
  await says('detail-like', '已赞');
  await on('admin-delete').waitFor();
  await page.keyboard.press('ArrowRight');
  await says('detail-counter', '2 /');
  await tap('detail-expand');
  await says('detail-like', '已赞');
  await says('detail-favorite', '已收藏');
});
