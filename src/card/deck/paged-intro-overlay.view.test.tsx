/*
 * Plays the two entrances in a real layout and reads the computed styles at chosen times. `enter`
 * mounts the overlay for one layout key, and `stopAt` freezes its animations, so nothing depends
 * on how fast the test runs.
 */
import { expect, test } from 'vitest';
import { showView } from '../../ui/test-view.ts';
import { IntroClockScope } from '../intro/intro-clock.tsx';
import { CardView } from '../model/card-view.ts';
import { PagedIntroOverlay } from './paged-intro-overlay.tsx';

/** Shows a page of 402 × 874 that enters, and stops it at any time. */
function enter(key: string) {
  const place = showView(
    <IntroClockScope lengthMs={2000} onEnd={() => {}}>
      <div style={{ position: 'relative', width: '402px', height: '874px' }}>
        <PagedIntroOverlay card={new CardView({ layout: { key } })}>
          <p style={{ height: '874px' }}>第一页</p>
        </PagedIntroOverlay>
      </div>
    </IntroClockScope>,
  );
  const stopAt = (ms: number) => {
    // `subtree` finds the animations of the layers inside. Each is paused before its time is set,
    // or it would run on while the styles are read.
    for (const motion of place.getAnimations({ subtree: true })) {
      motion.pause();
      motion.currentTime = ms;
    }
  };
  return { place, stopAt };
}

test('a ticket rises into its place and settles there', () => {
  const { place, stopAt } = enter('ticket');
  const style = getComputedStyle(place.querySelector('p')!.parentElement!);
  const at = (ms: number) => {
    stopAt(ms);
    return [style.translate, style.rotate];
  };
  // 1.12 × 874 = 978.88.
  expect(at(0)).toEqual(['0px 978.88px', '4deg']);
  expect(at(600)).toEqual(['0px', '0deg']);
  expect(at(826)).toEqual(['0px 4px', '0.5deg']);
  expect(at(1900)).toEqual(['0px', '0deg']);
});

test('the cover of a notebook opens over its first page', () => {
  const { place, stopAt } = enter('journal');
  // `shadow` holds the paragraph of the page. The shadow itself is the element after it, as the
  // overlay puts its layers right behind the children.
  const [cover, shadow] = [place.querySelector('[data-testid=card-intro-cover]')!, place.querySelector('p')!];
  const opacity = () => Number(getComputedStyle(shadow.nextElementSibling!).opacity);
  const isCovered = (x: number) => {
    // The cover takes no touches, so its own box has to tell.
    const { left, right } = cover.getBoundingClientRect();
    return left <= x && x <= right;
  };
  stopAt(800);
  expect([isCovered(400), opacity()]).toEqual([true, 0]);
  stopAt(1000);
  // A little past halfway from 1 at 900 ms to 0.85 at 1092 ms.
  expect(opacity()).toBeCloseTo(0.92, 1);
  stopAt(1200);
  expect([isCovered(20), isCovered(390)]).toEqual([true, false]);
});
