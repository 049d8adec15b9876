/*
 * Tells the zoom of the browser page apart from the zoom of the viewer, using real touch events.
 * The page is enlarged first, the viewer must bring it back to 1, and from then on a pinch
 * enlarges the picture alone.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

/** Two fingers in the middle of the screen, from that far beside it to that far. */
async function pinch(page: Page, from: number, to: number): Promise<void> {
  const client = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...sides: number[]) =>
    client.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: sides.map((side, id) => ({ x: 180 + side, y: 400, id })),
    });
  await touch('touchStart', -from, from);
  // Ten even steps make it a movement and not a jump. From 30 to 90, step 5 puts the fingers 60 to
  // each side, at 120 and 240.
  for (let step = 1; step <= 10; step++) {
    const span = from + ((to - from) * step) / 10;
    await touch('touchMove', -span, span);
  }
  await touch('touchEnd');
}

test('who has enlarged the page gets it small again in the viewer, and then zooms into the original', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ width: 360 });
  const on = (id: string | RegExp) => seen(page, id).first();
  /** Sends the click directly: on a zoomed page a tap at the control's place would miss it. */
  const press = (id: string | RegExp) => on(id).dispatchEvent('click');
  const pageScale = () => page.evaluate(() => visualViewport!.scale);
  await on('tab-ranking').tap();
  await on(/^masonry-/).waitFor();
  await pinch(page, 30, 90);
  await expect.poll(pageScale).toBeGreaterThan(1.5);

  const detail = page.waitForResponse(/\/detail/);
  await press(/^masonry-/);
  await detail;
  await press('detail-more');
  await press('menu-original');
  await on('viewer-share').waitFor();
  await pinch(page, 120, 20);
  await expect.poll(pageScale).toBe(1);
  await pinch(page, 30, 90);
  const zoomed = page.locator('[data-current] [data-testid="zoomed"]');
  // The matrix entry a is the horizontal scale. Fingers going from 30 to 90 give 90 / 30 = 3.
  const scale = () => zoomed.evaluate((one) => new DOMMatrix(getComputedStyle(one).transform).a);
  await expect.poll(scale).toBeCloseTo(3, 1);
  expect(await pageScale()).toBe(1);

  // 6000 × 8000 pixels in its file.
  const heights = () =>
    zoomed.locator('img').evaluateAll((all) => all.map((one) => (one as HTMLImageElement).naturalHeight));
  // The picture is shown at a height of 4096, not 8000. The list also proves that one image is
  // left.
  await expect.poll(heights, { timeout: 60_000 }).toEqual([4096]);
  // The sharper image must not change the zoom.
  expect(await scale()).toBeCloseTo(3, 1);
  await on('viewer-close').tap();
  await on('viewer-close').waitFor({ state: 'detached' });
});
