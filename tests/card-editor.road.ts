/*
 * Drives the editor of a personal card in a browser, from typing in its sheets to what visitors
 * then see. Each test opens the owner's card by link, changes it, and looks at the card or the
 * editor afterwards. Several break the network on purpose through `faults` or a held request, to
 * show that words, order and pages survive it. Checks that count elements follow a wait, because
 * counting itself doesn't wait.
 */
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import { inFront, seen, startTavlo } from './tavlo.ts';

/**
 * Every test here starts at this moment. The offset is written out, so it is the same instant on
 * any machine.
 */
const now = '2026-11-14T10:00:00+08:00';
const linkToCard = '?link=https://www.tavlo.test/u/linxia';

test('what was typed while saves fail reaches visitors, whatever was tapped next', async () => {
  const { openApp, faults } = await startTavlo({ now });
  const owner = await openApp({ path: linkToCard });
  // The control is looked up anew at each call, so the helper stays usable when the editor is
  // closed and opened again.
  const on = (id: string) => seen(owner, id).first();
  const openEditor = async () => {
    await on('card-edit').tap();
    await on('editor-surface').waitFor();
  };
  await openEditor();

  // No save reaches the service: the editor says so, and offers the words again when it is opened next.
  faults.push({ path: '/api/creator/page', method: 'POST', kind: 'drop' });
  await on('edit-header').tap();
  await on('field-headline').fill('外景与夜景');
  // Closing the sheet sets off the save that the fault drops.
  await on('sheet-close').tap();
  await owner.getByText('保存失败，已存在本机').waitFor();
  // The message also shows over the preview, which lacks the words, and after "done", which suggests that they are saved.
  const note = owner.getByTestId('snack-message').getByText('保存失败，已存在本机');
  await on('editor-preview').tap();
  await note.waitFor();
  await on('card-back').tap();
  // The old message must be gone first; otherwise the next wait could be met by it rather than by
  // a new one.
  await note.waitFor({ state: 'detached' });
  await on('editor-done').tap();
  await note.waitFor();
  await openEditor();
  await on('draft-restore').waitFor();
  // Emptied in place, because `faults` is the very array that `startTavlo` handed out; from here
  // saves get through.
  faults.length = 0;
  await on('draft-restore').tap();
  await owner.getByTestId('edit-header').getByText('外景与夜景').waitFor();

  // The answer is lost, then the sheet closes at once and the block goes.
  await on('edit-block-4').tap();
  // Up to two posts go unanswered, so neither the closing sheet nor the deletion can rely on a
  // reply to them.
  faults.push({ path: '/api/creator/blocks', method: 'POST', kind: 'unanswered', times: 2 });
  await on('field-label').fill('约拍请加微信');
  await on('block-done').tap();
  await on('edit-block-5').tap();
  await on('field-label').fill('不会有人看到');
  await on('block-delete').tap();
  await on('confirm-delete').tap();
  await owner.getByText('已删除').waitFor();
  await on('editor-done').tap();

  // Another account in a browser of its own sees what the service has stored, not what the owner's
  // phone keeps.
  const visitor = await openApp({ account: '13800138008', path: linkToCard });
  const card = visitor.getByTestId('card-view');
  for (const text of ['外景与夜景', '约拍请加微信']) await card.getByText(text).first().waitFor();
  // The texts above have shown by now, so a count of 0 can't come from a card that is still empty.
  expect(await card.getByText('完整作品集').count()).toBe(0);
});

test('another look can be taken off again, and the card is what it was', async () => {
  const { openApp } = await startTavlo({ now });
  const owner = await openApp({ path: linkToCard });
  const on = (id: string) => seen(owner, id).first();
  await on('card-edit').tap();
  // Reads the colour the browser really computes for the header's text, anew at each call,
  // skipping spans meant for screen readers.
  const ink = () =>
    on('edit-header').evaluate(
      (head) => getComputedStyle(head.querySelector('span:not(.for-readers)')!).color,
    );
  await on('editor-surface').waitFor();
  const before = await ink();
  await on('editor-templates').tap();
  await owner.getByTestId('tpl-filters').waitFor();
  await owner.getByRole('button', { name: /^模板：.*夜色/ }).tap();
  await on('style-apply').tap();
  await on('style-undo').waitFor();
  // The look must have changed, or the last comparison would pass even if undoing did nothing.
  expect(await ink()).not.toBe(before);
  // For a moment after the button has come a shield in it catches taps.
  await on('style-undo').locator('*').waitFor({ state: 'detached' });
  await on('style-undo').tap();
  await owner.getByText('已撤销').waitFor();
  expect(await ink()).toBe(before);
});

test('a new block that is moved to the top is what visitors see first, though the network breaks off', async () => {
  const { openApp, faults } = await startTavlo({ now });
  const owner = await openApp({ path: linkToCard });
  const on = (id: string) => seen(owner, id).first();
  await on('card-edit').tap();
  await on('editor-add').tap();
  await on('add-search').fill('复制');
  await on('add-copy_text').tap();
  await on('field-label').fill('粉丝群');
  await on('field-text').fill('5566 7788');
  await on('block-done').tap();
  await owner.getByTestId('editor-surface').getByText('粉丝群').waitFor();

  // A long press on any block opens the list in which all blocks are sorted.
  await on('edit-block-4').dispatchEvent('contextmenu');
  const rows = owner.locator('[data-testid^="order-"]');
  // The new block stands last in the list, so the last handle is its own.
  const handle = owner.getByRole('button', { name: /^移动/ }).last();
  await handle.focus();
  // With n rows the last one needs n − 1 steps to the top: 7 rows take 6 key presses.
  for (let moves = (await rows.count()) - 1; moves > 0; moves--) await owner.keyboard.press('ArrowUp');
  // Only the first attempt is dropped. The order must survive in the open list, for the second tap
  // sends it without sorting again.
  faults.push({ path: '/api/creator/blocks/reorder', kind: 'drop', times: 1 });
  await on('reorder-save').tap();
  await owner.getByText('网络连接失败').waitFor();
  await on('reorder-save').tap();
  await owner.getByText('顺序已保存').waitFor();
  await on('editor-preview').tap();
  const card = seen(owner, 'card-view');
  await card.getByText('5566 7788').waitFor();
  // The distance of a text from the top of the window; the smaller one stands higher.
  const place = (text: string) =>
    card
      .getByText(text)
      .first()
      .evaluate((one) => one.getBoundingClientRect().top);
  // The blocks slide in one after the other: their places count once they stand still.
  await expect.poll(async () => (await place('粉丝群')) < (await place('加微信约拍'))).toBe(true);
  // Back to the same editor, not to another one over it.
  await on('card-edit').tap();
  // While the preview is still closing a count could mislead, so its end is awaited.
  await card.waitFor({ state: 'detached' });
  expect(await owner.getByTestId('card-editor').count()).toBe(1);
});

test('who leaves the editor while a new block is on its way meets no form over the next page', async () => {
  const { openApp } = await startTavlo({ now });
  const owner = await openApp({ path: linkToCard });
  // Does nothing until the route below catches the request and puts the real release in its place.
  let send = () => {};
  // The request is held here, so the test decides when the service gets it.
  await owner.route('**/api/creator/blocks', (route) => {
    send = () => void route.continue();
  });
  await inFront(owner, 'card-edit').tap();
  await inFront(owner, 'editor-add').tap();
  // Listening starts before the tap, so the request can't slip by unnoticed.
  const isSent = owner.waitForRequest('**/api/creator/blocks');
  await inFront(owner, 'add-faq').tap();
  await isSent;
  await inFront(owner, 'editor-done').tap();
  // Released only after the owner has tapped "done", so the answer comes when the editor is
  // already being left.
  send();
  await owner.getByTestId('card-editor').waitFor({ state: 'detached' });
  expect(await owner.getByTestId('block-form').count()).toBe(0);
});

test('a work of the own joins the card, and its owner finds it there after a look at a template and the profile', async () => {
  const { openApp } = await startTavlo({ now });
  // A narrow phone; the mouse further down is put at 180, half of this width.
  const owner = await openApp({ path: linkToCard, width: 360 });
  const on = (id: string) => inFront(owner, id);
  await on('card-edit').tap();
  await on('editor-add').tap();
  await on('add-image').tap();
  await on('pick-works').tap();
  await owner.locator('[data-testid^="work-"]').nth(4).tap();
  await on('works-confirm').tap();
  await on('field-caption').fill('四月的海边');
  await on('block-done').tap();

  await on('editor-add').tap();
  await on('add-availability').tap();
  await on('open-availability').tap();
  await on('av-calendar').waitFor();
  // Escape closes the calendar alone: the form of the block beneath must still be there for the
  // next tap.
  await owner.keyboard.press('Escape');
  await on('block-done').tap();

  await on('editor-templates').tap();
  await on('style-preview').tap();
  const preview = on('card-preview');
  const end = preview.getByTestId('card-disclaimer');
  await end.waitFor();
  // The wheel scrolls whatever lies under the mouse, so it must be over the preview first.
  await owner.mouse.move(180, 400);
  // Scrolls on and tells whether the card's last line ends above the button: a line at 600 with a
  // height of 40 ends at 640 and clears a button at 660. It is polled, as scrolling takes a while.
  const isSeen = async () => {
    await owner.mouse.wheel(0, 5000);
    const [foot, apply] = await Promise.all([end.boundingBox(), on('preview-apply').boundingBox()]);
    return foot!.y + foot!.height < apply!.y;
  };
  await expect.poll(isSeen).toBe(true);
  await on('preview-back').tap();
  await on('sheet-close').tap();

  await on('edit-header').tap();
  await on('open-profile').tap();
  await on('set-nickname').tap();
  await on('edit-text').fill('林夏天');
  await on('edit-save').tap();
  // Back from the profile, the header's sheet must still be open, as its headline is filled next.
  await on('settings-back').tap();
  await on('field-headline').fill('海边与漫展');
  await on('sheet-close').tap();
  await on('editor-done').tap();
  const card = on('card-view');
  // The caption, the headline and the nickname were changed in three different places, and all
  // must reach the card.
  for (const text of ['四月的海边', '海边与漫展', '林夏天']) await card.getByText(text).first().waitFor();
});

test('a film behind the card is seen by a picture from it until it plays', async () => {
  const { openApp } = await startTavlo({ now });
  const path = '?link=https://www.tavlo.test/u/changfeng';
  const owner = await openApp({ account: '13800138014', path });
  // Tapped strictly in turn, since each control appears through the one before.
  for (const id of ['card-edit', 'editor-design', 'bg-seg-motion']) await inFront(owner, id).tap();
  // Both start together, so the chooser is already awaited when the tap opens it.
  const [picker] = await Promise.all([
    owner.waitForEvent('filechooser'),
    inFront(owner, 'motion-video').tap(),
  ]);
  await picker.setFiles(fileURLToPath(new URL('../service/cards/films/waves.webm', import.meta.url)));
  await owner.getByText('视频已应用').waitFor();

  // A second account opens the same card, so the film's picture must come from the service.
  const visitor = await openApp({ account: '13800138008', path });
  await inFront(visitor, 'card-video-cover').waitFor();
});
