/*
 * Checks the entrance of card parts against real browser animations. The first test sets the time
 * of each animation by hand and reads the computed style; the second lets the clock run and checks
 * that late parts join it and that nothing stays animated after the end.
 */
import { render } from 'preact';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { showView } from '../../ui/test-view.ts';
import { IntroClockScope } from './intro-clock.tsx';
import { IntroBarFade, IntroSlideUp, IntroStampIn } from './intro-entrances.tsx';

/**
 * The text's parent is the element that the entrance moves.
 */
const elementOf = (text: string) => page.getByText(text, { exact: true }).element().parentElement!;

/** How a part looks at that time of the entrance. */
function lookAt(text: string, ms: number): Record<string, number> {
  const element = elementOf(text);
  // Each animation's delay is its first stop, so its currentTime counts from the start of the
  // entrance.
  for (const motion of element.getAnimations()) {
    motion.pause();
    motion.currentTime = ms;
  }
  const { opacity, translate, rotate, scale } = getComputedStyle(element);
  // A computed translate leaves out a y of zero, hence the '0'. A value of "none" becomes 0 below,
  // also for scale.
  const numbers = { opacity, y: translate.split(' ')[1] ?? '0', rotate, scale };
  const rounded = Object.entries(numbers).map(([name, value]) => [
    name,
    Math.round((Number.parseFloat(value) || 0) * 100) / 100,
  ]);
  return Object.fromEntries(rounded);
}

const parts = (
  <>
    <IntroSlideUp delay={200} offset={24} duration={600}>
      <p>rises</p>
    </IntroSlideUp>
    <IntroStampIn delay={100} angle={-10} duration={1000}>
      <p>lands</p>
    </IntroStampIn>
    <IntroBarFade>
      <p>bar</p>
    </IntroBarFade>
  </>
);

test('parts enter at their times', () => {
  showView(
    <IntroClockScope lengthMs={1900} onEnd={() => {}}>
      {parts}
    </IntroClockScope>,
  );
  expect(lookAt('rises', 0)).toMatchObject({ opacity: 0, y: 24 });
  expect(lookAt('rises', 800)).toMatchObject({ opacity: 1, y: 0 });
  // At 50 ms the delay of 100 isn't over, so the first values hold.
  expect(lookAt('lands', 50)).toEqual({ opacity: 0, y: -16, rotate: -10, scale: 1.16 });
  // 820 is 720 ms into the part's 1000, where it has gone slightly past its place.
  expect(lookAt('lands', 820)).toEqual({ opacity: 1, y: 1, rotate: -2, scale: 0.98 });
  expect(lookAt('lands', 1100)).toEqual({ opacity: 1, y: 0, rotate: 0, scale: 1 });
  // The bar fades in during the last 300 ms of the 1900.
  expect([1600, 1750, 1900].map((ms) => lookAt('bar', ms).opacity)).toEqual([0, 0.5, 1]);
  expect(elementOf('bar').inert).toBe(true);
});

test('what is drawn later goes by the same clock; at its end all parts simply stand', async () => {
  const onEnd = vi.fn();
  // The key makes a new text a new part, while the others stay mounted. onEnd must be the same
  // function each time, or IntroClockScope would make a new clock.
  const draw = (text: string, lengthMs?: number) => (
    <IntroClockScope lengthMs={lengthMs} onEnd={onEnd}>
      {parts}
      <IntroSlideUp key={text} delay={0} offset={9} duration={400}>
        <p>{text}</p>
      </IntroSlideUp>
    </IntroClockScope>
  );
  const place = showView(draw('early', 400));
  const startOf = (text: string) => elementOf(text).getAnimations()[0]?.startTime;
  // startTime is null until the browser has really begun the animation.
  await vi.waitUntil(() => typeof startOf('rises') === 'number');
  render(draw('late', 400), place);
  await vi.waitUntil(() => startOf('late') === startOf('rises'));
  await vi.waitUntil(() => onEnd.mock.calls.length === 1);
  render(draw('late'), place);
  // Finished animations with fill "both" would still be listed, so an empty list means that they
  // were cancelled.
  await vi.waitUntil(() => document.getAnimations().length === 0);
  expect(elementOf('bar').inert).toBe(false);
});
