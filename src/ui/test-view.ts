// Only for the types of `cdp()`, with which tests send real touches.
import type {} from '@vitest/browser-playwright';
import { type ComponentChildren, render } from 'preact';
import { expect, onTestFinished } from 'vitest';
import { cdp } from 'vitest/browser';

/** For tests: draws a view in the page, and takes it away when the test ends. */
export function showView(view: ComponentChildren): HTMLElement {
  const place = document.body.appendChild(document.createElement('div'));
  render(view, place);
  onTestFinished(() => {
    const misnamed = [...place.querySelectorAll<HTMLElement>('[aria-label]')].filter(lacksSeenText);
    render(null, place);
    place.remove();
    expect(misnamed.map((control) => control.outerHTML)).toEqual([]);
  });
  return place;
}

/** People who control the phone by voice say the text on a button: it has to be part of the button's `aria-label`. */
function lacksSeenText(control: HTMLElement): boolean {
  if (!control.matches('a, button, [role=checkbox], [role=radio], [role=switch], [role=tab]')) return false;
  const [name, text] = [control.ariaLabel!, control.textContent].map((words) =>
    words.replace(/[^\p{L}\p{N}]/gu, ''),
  );
  return !name!.includes(text!);
}

const nextFrame = () => new Promise(requestAnimationFrame);

type Point = readonly [x: number, y: number];

/** The runner shows a test in a frame of its page, made smaller where it does not fit. */
function inPage([x, y]: Point): { x: number; y: number } {
  const frame = frameElement!.getBoundingClientRect();
  const scale = frame.width / innerWidth;
  return { x: frame.x + x * scale, y: frame.y + y * scale };
}

type Touch = 'touchStart' | 'touchMove' | 'touchEnd';

const sendTouch = (type: Touch, points: readonly Point[], time = Date.now()) =>
  cdp().send('Input.dispatchTouchEvent', {
    type,
    timestamp: time / 1000,
    touchPoints: points.map((point, id) => ({ ...inPage(point), id })),
  });

/** For tests: each step says where each finger is. One that is missing in the next step has been lifted. */
export async function moveFingers(...steps: readonly (readonly Point[])[]): Promise<void> {
  await nextFrame();
  await nextFrame();
  let count = 0;
  for (const points of steps) {
    await sendTouch(points.length > count ? 'touchStart' : 'touchMove', points);
    count = points.length;
  }
  await sendTouch('touchEnd', []);
  await resetScale();
}

/** A pinch that the browser handles itself enlarges the test runner's page, and that would stay for the next test. */
export async function resetScale(): Promise<void> {
  await cdp().send('Emulation.resetPageScaleFactor');
  // It takes effect when that page is next laid out.
  const { documentElement } = frameElement!.ownerDocument;
  for (const padding of ['1px', '']) {
    documentElement.style.paddingTop = padding;
    documentElement.getBoundingClientRect();
  }
}

/** Kept for tests with fake timers. */
const realTimeout = setTimeout;
const rest = (ms: number) => new Promise((done) => realTimeout(done, ms));

/** Waits until the view is drawn, and its effects, which listen for touches, have run. */
async function drawn(): Promise<void> {
  await nextFrame();
  await nextFrame();
  await rest(0);
}

/** For tests: a finger that rests on a point, goes on to others and may rest again before it leaves. */
export async function carryWithFinger(holdMs: number, way: readonly Point[], restMs = 0): Promise<void> {
  await drawn();
  await sendTouch('touchStart', [way[0]!]);
  await rest(holdMs);
  for (const point of way.slice(1)) await sendTouch('touchMove', [point]);
  await rest(restMs);
  await sendTouch('touchEnd', []);
}

/** For tests: a double tap. Nothing waits between its taps, however busy the machine is. */
export async function tapTwice(point: Point): Promise<void> {
  const [down, up] = [() => sendTouch('touchStart', [point]), () => sendTouch('touchEnd', [])];
  await down();
  await Promise.all([up(), down(), up()]);
}

/**
 * For tests: a finger that moves over the screen, 20 px each 16 ms, and may rest before it leaves. The
 * events carry these times, so that a busy machine does not turn a swipe into a slow drag.
 */
export async function dragFinger(from: Point, to: Point, restMs = 0): Promise<void> {
  await drawn();
  let time = Date.now();
  const touch = (type: Touch, ...points: readonly Point[]) => {
    time += 16;
    return sendTouch(type, points, time);
  };
  const way = [to[0] - from[0], to[1] - from[1]] as const;
  const steps = Math.max(1, Math.ceil(Math.hypot(...way) / 20));
  const move = (step: number) =>
    touch('touchMove', [from[0] + (way[0] * step) / steps, from[1] + (way[1] * step) / steps]);
  const start = touch('touchStart', from);
  // As soon as a finger moves, whether a busy machine has answered or not: otherwise it would be a long press.
  await rest(20);
  await Promise.all([start, move(1)]);
  for (let step = 2; step <= steps; step++) await move(step);
  if (restMs) await rest(restMs);
  time += restMs;
  await touch('touchEnd');
  await scrollingEnds();
}

/** For tests: the mouse goes from one point to another with its button down. */
export async function dragMouse(from: Point, to: Point): Promise<void> {
  await drawn();
  const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', point: Point) =>
    cdp().send('Input.dispatchMouseEvent', {
      type,
      ...inPage(point),
      button: 'left',
      buttons: 1,
      clickCount: 1,
    });
  await send('mousePressed', from);
  for (const share of [0.2, 0.4, 0.6, 0.8, 1]) {
    await send('mouseMoved', [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share]);
  }
  await send('mouseReleased', to);
  await scrollingEnds();
}

/** While a page still scrolls after a swipe, the next touch would only stop it, also in the next test. */
async function scrollingEnds(): Promise<void> {
  let calmFrames = 0;
  const scrolled = () => {
    calmFrames = 0;
  };
  document.addEventListener('scroll', scrolled, true);
  while (calmFrames++ < 6) await nextFrame();
  document.removeEventListener('scroll', scrolled, true);
}

/**
 * After a swipe at the end of a list, the browser still scrolls for a while. Nothing moves, and no event tells of it,
 * but the next touch only stops it, and is no tap. This is such a touch.
 */
export async function stopRolling(): Promise<void> {
  await sendTouch('touchStart', [[1, 1]]);
  await sendTouch('touchEnd', []);
}
