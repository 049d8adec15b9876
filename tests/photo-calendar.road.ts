/*
 * Subscribes to a city from the calendar's alerts and follows the first alert back to the day it
 * is about. On the way it checks that the calendar keeps its day across tabs and, without a
 * network, says which day its times belong to. The unread count from the start is compared at the
 * end, where the alert's title must also be in the bell's list.
 */
import { expect, test } from 'vitest';
import { seen, startTavlo } from './tavlo.ts';

test('who subscribes to a city hears of it at once, and finds the light of that day', async () => {
  const { openApp } = await startTavlo({ now: '2026-11-20T16:00:00+08:00' });
  const page = await openApp({ width: 360 });
  const on = (id: string | RegExp) => seen(page, id);
  // Without a badge the count of 0 is the result, and `textContent` is not asked for, since it
  // would wait for an element that is not there.
  const unread = async () =>
    Number((await on('top-bell-count').count()) && (await on('top-bell-count').textContent()));
  await on('top-bell-count').waitFor();
  const before = await unread();
  await on('tab-miniApps').tap();
  await on('more-tile-shooting_tools').tap();
  // The calendar keeps its day while its other tab is open.
  await on('cal-next').tap();
  await on('cal-switch-alerts').tap();
  await on('pa-tab-calendar').tap();
  expect(await on('cal-date-label').textContent()).toBe('11月21日 周六');
  await on('cal-switch-alerts').tap();
  await on('pa-subscribe').tap();
  await on('pa-city-q').fill('杭州');
  await on('pa-result-330100').tap();
  await on('pa-save').tap();
  await on('pa-saved').waitFor();
  await on('pa-back').tap();
  const first = on(/^pa-item-/).first();
  await first.getByText('杭州').waitFor();
  const title = await first.locator('h3').textContent();
  await first.tap();
  await on('pa-calendar').tap();

  await on('cal-sunrise').waitFor();
  const day = await on('cal-date-label').textContent();
  const sunrise = await on('cal-sunrise').textContent();
  await page.context().setOffline(true);
  // Offline, the next day cannot be fetched: the sunrise stays as it was, and a note names the day
  // it is for. The note goes once the network is back.
  await on('cal-next').tap();
  expect(await on('cal-other-date').textContent()).toContain(day);
  expect(await on('cal-sunrise').textContent()).toBe(sunrise);
  await page.context().setOffline(false);
  await expect.poll(() => on('cal-other-date').count()).toBe(0);

  // How many pages lie open is not counted here: Escape is pressed until the home tab can be seen.
  while (!(await on('tab-home').count())) await page.keyboard.press('Escape');
  expect(await unread()).toBeGreaterThan(before);
  await on('top-bell').tap();
  await page.getByText(title!).first().waitFor();
});
