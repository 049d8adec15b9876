/*
 * Tests the scrolling card in a real browser, because scroll positions, animations and computed
 * styles are what it measures. `showCard` puts a card into a frame of fixed size and returns its
 * scroller. One test follows a tab to its section, the other steps through the opening circle by
 * hand.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { showView } from '../../ui/test-view.ts';
import type { JsonObject } from '../../values/json.ts';
import { IntroClockScope } from '../intro/intro-clock.tsx';
import { CardView } from '../model/card-view.ts';
import { CardScrollBody } from './card-scroll-body.tsx';

/**
 * `json` is spread after the owner, so a test can replace the owner too. The frame of 400 by 700
 * matters: the circle's numbers in the last test are worked out from it.
 */
async function showCard(json: JsonObject, introMs?: number) {
  const { app } = await testApp();
  showView(
    <AppScopeContext.Provider value={app}>
      <div style={{ display: 'flex', flexDirection: 'column', width: '400px', height: '700px' }}>
        <IntroClockScope lengthMs={introMs} onEnd={() => {}}>
          <CardScrollBody card={new CardView({ owner: { username: 'lin' }, ...json })} />
        </IntroClockScope>
      </div>
    </AppScopeContext.Provider>,
  );
  const scroller = page.getByTestId('card-scroll');
  await expect.element(scroller).toBeVisible();
  return scroller.element();
}

const prices = { type: 'price_list', config: { items: [{ name: 'One', price: '1' }] } };
const section = (id: number, title: string) => ({ id, type: 'section', config: { title } });

test('a tab of a portfolio leads to its section, also on a card that is drawn piece by piece', async () => {
  // The filling before the second section pushes it out of view, and the filling after it leaves
  // enough to scroll for it to reach the top.
  const filling = Array.from({ length: 30 }, () => prices);
  const blocks = [section(1, 'First'), ...filling, section(2, 'Second'), ...filling];
  const scroller = await showCard({ layout: { key: 'portfolio' }, blocks });
  // The blocks are drawn piece by piece, so the test waits for both sections; an earlier tap might
  // find no target.
  await expect.poll(() => scroller.querySelectorAll('[data-section]').length).toBe(2);
  await page.getByRole('button', { name: 'Second' }).click();
  const distance = () =>
    scroller.querySelector('[data-section="2"]')!.getBoundingClientRect().top -
    scroller.getBoundingClientRect().top;
  // Polled because the scrolling may be smooth and take a while. Less than 2 pixels off counts as
  // arrived.
  await expect.poll(() => Math.abs(Math.round(distance()))).toBeLessThan(2);
});

test('a card opens from the picture of its owner, and nothing of it stays cut off', async () => {
  const scroller = await showCard({ blocks: [prices] }, 1500);
  const opening = () => scroller.closest('[data-testid="card-opening"]')!;
  const [circle] = opening().getAnimations();
  // Paused, so that the times set below decide what is seen and not the speed of the machine.
  circle!.pause();
  const cut = (ms: number) => {
    circle!.currentTime = ms;
    return getComputedStyle(opening()).clipPath;
  };
  expect(cut(0)).toBe('circle(48px at 200px 57px)');
  // The corner farthest from the centre at 200, 57 lies 200 across and 643 down, about 673.4 away.
  // With 24 on top, the radius should be about 697.4 at 920 ms, which uncovers the whole frame.
  const corner = Math.hypot(200, 700 - 57) + 24;
  expect(Number.parseFloat(cut(920).slice('circle('.length))).toBeCloseTo(corner, 0);
  // Without the animation no clip may remain, which shows that the cut belongs to the animation
  // and not to the element's own style.
  circle!.cancel();
  expect(getComputedStyle(opening()).clipPath).toBe('none');
});
