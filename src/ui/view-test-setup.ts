import './look/inter-font.css';
import './look/design-tokens.css';
import { afterAll, beforeAll, expect, vi } from 'vitest';
import { resetScale, stopRolling } from './test-view.ts';

/** Each test file runs in a frame of the runner's page. Touches miss when either is scrolled or zoomed. */
const frame = frameElement as HTMLElement;
const runner = frame.ownerDocument;

const scrolledBy = ({ scrollingElement }: Document) => [
  scrollingElement?.scrollLeft,
  scrollingElement?.scrollTop,
];

function expectUnmoved(): void {
  const { scale, offsetLeft, offsetTop } = runner.defaultView!.visualViewport!;
  expect({
    scale,
    offset: [offsetLeft, offsetTop],
    runner: scrolledBy(runner),
    file: scrolledBy(document),
  }).toEqual({ scale: 1, offset: [0, 0], runner: [0, 0], file: [0, 0] });
}

/** On a busy machine the end of a pinch comes after the test that made it. */
const settle = () =>
  vi.waitFor(async () => {
    await resetScale();
    expectUnmoved();
  });

beforeAll(async () => {
  // As an inline element, the frame would make the runner's page higher than the window.
  frame.style.display = 'block';
  for (const { scrollingElement } of [runner, document]) scrollingElement?.scrollTo(0, 0);
  await stopRolling();
  await settle();
});

// So that a failure names the test file that has left its page scrolled or zoomed.
afterAll(settle);
