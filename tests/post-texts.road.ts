/*
 * Takes two works through the picture editor to a written text, and counts what that costs. The
 * paid text takes 5 credits once and is copied as it is shown; the template's text then replaces
 * it for nothing. Leaving at the end must ask first, and cancelling must keep the text.
 */
import { expect, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

test('from works to a text: paid once, copied as it stands, and back asks before edits go', async () => {
  const { openApp } = await startTavlo({ now: '2026-11-14T10:00:00+08:00' });
  const page = await openApp({ width: 360 });
  const on = (id: string) => seen(page, id);
  await on('tab-miniApps').tap();
  await on('more-tile-publish').tap();
  const works = page.locator('[data-testid^="pa-item-"]');
  await works.nth(1).tap();
  await works.nth(0).tap();
  // The second tap of a double tap must not press the next step's button in the same place.
  const next = (await on('pc-next').boundingBox())!;
  await Promise.all([1, 2].map(() => page.touchscreen.tap(next.x + 10, next.y + 10)));
  await on('pe-tool-slice').tap();
  await on('pe-loading').waitFor({ state: 'hidden', timeout: 30_000 });
  // The keyboard moves the cut lines too.
  const line = page.locator('[data-testid^="pe-line-"]').first();
  await line.focus();
  await page.keyboard.press('ArrowDown');
  expect(await line.getAttribute('aria-valuenow')).toBe('34');
  await on('pe-slice-apply').tap();
  // Two works were picked, so four pictures mean that one was cut into three and the other is
  // still whole.
  await expect.poll(() => on('pe-count').textContent()).toBe('4 张');
  await on('pe-next').tap();

  // As long as the text names no number this gives NaN, which is not above 0, so the poll below
  // goes on.
  const credits = async () => Number(/当前可用 (\d+)/.exec((await on('pc-cost').textContent())!)?.[1]);
  await expect.poll(credits).toBeGreaterThan(0);
  const before = await credits();
  await on('pc-go').tap();
  await on('pc-skip').tap();
  await on('pc-result').waitFor();
  await expect.poll(credits).toBe(before - 5);
  await on('pcp-copy').tap();
  const copied = await page.evaluate(() => navigator.clipboard.readText());
  // Blank lines part the copied text; the second part is taken as the body and looked for on the
  // page.
  const body = copied.split('\n\n')[1]!;
  expect(await on('pc-result').textContent()).toContain(body);

  await on('pc-engine-template').tap();
  await on('pc-platform-douyin').tap();
  await on('pc-go').tap();
  await on('pc-skip').tap();
  await on('pc-result').getByText('按 Tag 拼装的文案').waitFor();
  // The paid body must be gone, or the template's text would have been put beside it.
  expect(await on('pc-result').textContent()).not.toContain(body);
  expect(await on('pc-cost').textContent()).toContain('免费');

  await on('feature-back').tap();
  await on('confirm-cancel').tap();
  await on('pcp-out-3').waitFor();
});
