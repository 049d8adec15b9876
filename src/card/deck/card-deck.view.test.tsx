/*
 * Shows card decks in a real browser and drives them by finger, keyboard and wheel, to check what
 * turns a page and what only scrolls within it. The tests of a whole deck mount it through
 * `openDeck` and read the text of the page whose role is `shown`. The slider test attaches
 * `followDeckDrag` to a bare box instead, so that it can read the deck's direction itself. Turns
 * are animated, so their outcome is awaited with `vi.waitFor`.
 */
import { createRef } from 'preact';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { dragFinger, moveFingers, showView } from '../../ui/test-view.ts';
import type { JsonObject } from '../../values/json.ts';
import { CardView } from '../model/card-view.ts';
import { lookPageOf } from '../themes/look-pages.ts';
import { CardDeck } from './card-deck.tsx';
import { DeckState } from './deck-state.ts';
import { followDeckDrag } from './follow-deck-drag.ts';

/** Longer than a page of the card. */
const long = '花期不等人，所以每年的日历都从四月开始排。'.repeat(90);

async function openDeck(layout: JsonObject, titles: readonly string[], [width, height] = [402, 800]) {
  const card = new CardView({ layout, pagination: { pages: titles.map((title) => ({ title })) } });
  await lookPageOf(card).preload();
  const place = showView(
    <div style={{ display: 'flex', width: `${width}px`, height: `${height}px` }}>
      <CardDeck card={card} />
    </div>,
  );
  // Looked up anew at each call, because the role passes from page to page; undefined while no
  // page has it.
  return { shown: () => place.querySelector('[data-role="shown"]')?.textContent, place };
}

test('pages are shown as large as they fit', async () => {
  const { place } = await openDeck({}, ['一'], [201, 1000]);
  const { top, width, height } = place.querySelector('section section')!.getBoundingClientRect();
  // Half of 402 by 874 fits the width of 201, which leaves 563 pixels of height, 281.5 above the
  // page.
  expect([top, width, height]).toEqual([(1000 - 437) / 2, 201, 437]);
});

test('a long page scrolls to its end before it turns, also by keys', async () => {
  const { shown, place } = await openDeck({ axis: 'y', transition: 'pin' }, [long, '二', '三']);
  const column = place.querySelector('[data-column]')!;
  await dragFinger([200, 600], [200, 300]);
  expect(column.scrollTop).toBeGreaterThan(100);
  expect(shown()).toContain(long);
  // The browser clamps this to the end of the column, so the next drag finds no room and turns the
  // page.
  column.scrollTop = 1e6;
  await dragFinger([200, 600], [200, 300]);
  await vi.waitFor(() => expect(shown()).toContain('二'));

  await userEvent.keyboard('{ArrowUp}');
  await vi.waitFor(() => expect(shown()).toContain(long));
  await userEvent.keyboard('{PageUp}');
  // At its end this difference equals the visible height, less than 1000; PageUp has scrolled back
  // by 0.9 of that height instead of turning.
  await vi.waitFor(() => expect(column.scrollHeight - column.scrollTop).toBeGreaterThan(1000));
  expect(shown()).toContain(long);
  await page.getByTestId('card-dot-2').click();
  await vi.waitFor(() => expect(shown()).toContain('三'));
});

test('one push of a touchpad turns one page, or scrolls a long one', async () => {
  const { shown, place } = await openDeck({ axis: 'y', transition: 'pin' }, [long, '二', '三']);
  // Four events without a pause count as one push. Events made by a script don't scroll, so the
  // column stays where the test puts it.
  const push = async () => {
    const column = place.querySelector('[data-role="shown"] [data-column]')!;
    for (const deltaY of [40, 90, 30, 8])
      column.dispatchEvent(new WheelEvent('wheel', { deltaY, bubbles: true }));
    // Longer than the pauses within a push.
    await new Promise((resolve) => setTimeout(resolve, 300));
  };
  await push();
  expect(shown()).toContain(long);
  place.querySelector('[data-column]')!.scrollTop = 1e6;
  await push();
  await vi.waitFor(() => expect(shown()).toContain('二'));
  await push();
  await vi.waitFor(() => expect(shown()).toContain('三'));
});

test('a second finger sends the page back, and the one that stays turns nothing', async () => {
  const { shown, place } = await openDeck({}, ['一', '二']);
  const turned = vi.fn();
  const observer = new MutationObserver(turned);
  observer.observe(place, { subtree: true, attributeFilter: ['data-role'] });
  onTestFinished(() => observer.disconnect());
  // The step to 250 only claims the finger and counts as one pixel. The next 150 give at least 150
  // × 1.3 / 402 = 0.48, enough to turn on release, so only the second finger can send the page
  // back.
  await moveFingers(
    [[350, 400]],
    [[250, 400]],
    [[100, 400]],
    [
      [100, 400],
      [300, 500],
    ],
    [
      [60, 400],
      [300, 500],
    ],
  );
  await vi.waitFor(() => expect(shown()).toContain('一'));
  expect(turned).toHaveBeenCalled();
  await dragFinger([350, 400], [150, 400]);
  await vi.waitFor(() => expect(shown()).toContain('二'));
});

test('a swipe on a slider moves the slider, also at its last picture; beside it the page', async () => {
  const [place, slider] = [createRef<HTMLDivElement>(), createRef<HTMLDivElement>()];
  showView(
    <div ref={place} style={{ width: '400px', height: '600px', overflow: 'auto' }}>
      <div ref={slider} style={{ height: '300px', overflow: 'auto hidden' }}>
        <div style={{ width: '600px', height: '300px' }} />
      </div>
    </div>,
  );
  const pages = [{}, {}, {}];
  // No frame is ever drawn, so a turn that has begun stays unfinished and its direction can still
  // be read after the finger has left.
  const deck = new DeckState(new CardView({ pagination: { pages } }), {
    eachFrame: () => () => {},
    asksForLessMotion: () => false,
  });
  onTestFinished(followDeckDrag(place.current!, place.current!, deck));
  // The first swipe uses up the 600 - 400 = 200 pixels of room; the second meets a slider at its
  // end.
  for (const _ of [1, 2]) await dragFinger([350, 150], [50, 150]);
  expect([slider.current!.scrollLeft, deck.direction.value]).toEqual([200, 0]);
  await dragFinger([350, 450], [150, 450]);
  expect([slider.current!.scrollLeft, deck.direction.value]).toEqual([200, 1]);
});
