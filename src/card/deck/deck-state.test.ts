/*
 * Checks the rules by which a deck turns, without a browser or a clock. `openDeck` hands the state
 * a frame source that only stores the callback, and the tests call it with times of their own.
 * `settle` runs an animation to its end and tells its length, while `seen` gives index, direction
 * and progress. A turn must be settled before its promise is awaited, since nothing else draws the
 * frames.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../values/json.ts';
import { CardView } from '../model/card-view.ts';
import { DeckState } from './deck-state.ts';

const span = 402;

/** A deck whose animation frames the test draws. */
function openDeck({ count = 3, ...layout }: JsonObject & { count?: number } = {}) {
  const pages = Array.from({ length: count }, (_, index) => ({ index }));
  let draw: ((time: number) => void) | undefined;
  const deck = new DeckState(new CardView({ layout, pagination: { pages } }), {
    asksForLessMotion: () => false,
    eachFrame: (next) => {
      draw = next;
      return () => {
        draw = undefined;
      };
    },
  });
  const seen = () => [deck.index.value, deck.direction.value, Number(deck.progress.value.toFixed(3))];
  /** Draws until nothing moves by itself; gives how long that took. */
  const settle = () => {
    // The last frame drawn was 10 ms before the loop ended; with no animation running the result
    // is -10.
    let time = 0;
    for (; draw; time += 10) draw(time);
    return time - 10;
  };
  return { deck, seen, settle, draw: (time: number) => draw?.(time) };
}

test('a card with a cover opens behind it, and going back shows it', () => {
  // Three pages and the cover make four, and the deck opens at index 1.
  const { deck, seen, settle } = openDeck({ page0: true });
  expect([deck.pageCount, ...seen()]).toEqual([4, 1, 0, 0]);
  deck.drag(200, span);
  void deck.release(0);
  settle();
  expect(seen()).toEqual([0, 0, 0]);
  // No page comes before index 0, so the drag starts no turn.
  deck.drag(200, span);
  expect(seen()).toEqual([0, 0, 0]);
});

// Pixels that the finger goes, and its speed when it leaves, of a page 402 wide and 874 high.
test.each([
  ['a look at the next page', {}, -80, 0, [0, 0, 0], 420],
  ['far enough', {}, -90, 0, [1, 0, 0], 420],
  ['a flick', {}, -2, -601, [1, 0, 0], 420],
  ['thrown back', {}, -80, 700, [0, 0, 0], 420],
  ['torn a little', { transition: 'tear' }, -37, 0, [0, 0, 0], 280],
  ['torn loose', { transition: 'tear' }, -39, 0, [1, 0, 0], 1082],
  ['torn as far as it goes', { transition: 'tear' }, -402, 0, [1, 0, 0], 910],
])('%s', (_, layout, way, speed, end, ms) => {
  // A plain drag of 80 gives 80 × 1.3 / 402 = 0.259, below the 0.28 that turns; 90 gives 0.291. A
  // tear needs 0.165: 37 pixels give 0.161 and 39 give 0.170, which leaves 0.83 × 1300, about 1080
  // ms.
  const { deck, seen, settle } = openDeck(layout);
  deck.drag(way, span);
  void deck.release(speed);
  // Frames are 10 ms apart, so the length is known only to within one step.
  expect(Math.abs(settle() - ms)).toBeLessThan(10);
  expect(seen()).toEqual(end);
});

test('a tear stops under the finger; the way back is no tear', () => {
  const { deck, seen, settle } = openDeck({ transition: 'tear' });
  deck.drag(-300, span);
  expect(seen()).toEqual([0, 1, 0.3]);
  void deck.release(0);
  settle();
  deck.drag(80, span);
  // Going back uses the plain rule, 80 × 1.3 / 402 = 0.259, without the tear's limit and pace.
  expect(seen()).toEqual([1, -1, 0.259]);
  void deck.release(0);
  settle();
  expect(seen()).toEqual([1, 0, 0]);
});

test.each([
  ['forwards', 0, 5, 4, 1],
  ['backwards', 5, 1, 2, -1],
])('a jump %s is one turn onto its goal', async (_, from, to, shown, direction) => {
  const { deck, seen, settle, draw } = openDeck({ count: 6, transition: 'tear' });
  const begun = deck.goToPage(from);
  settle();
  await begun;
  const jump = deck.goToPage(to);
  // The index moves next to the goal before any frame: from 0 to 5 it becomes 4, from 5 to 1 it
  // becomes 2.
  expect([seen(), deck.isHintVisible.value]).toEqual([[shown, direction, 0], false]);
  expect(deck.isTornFromRest.value).toBe(direction === 1);
  draw(0);
  draw(100);
  // Other moves during the jump are ignored, and their promises resolve at once.
  await deck.goToPage(3);
  deck.drag(-200, span);
  await deck.release(-2000);
  settle();
  await jump;
  expect([seen(), deck.isTornFromRest.value]).toEqual([[to, 0, 0], false]);
  // The current page and indexes outside 0 to 5 start no turn, so these resolve without a frame.
  for (const nowhere of [to, -1, 6]) await deck.goToPage(nowhere);
  expect(seen()).toEqual([to, 0, 0]);
});

test('whatever ends a turn leaves no page half turned', async () => {
  const { deck, seen, settle } = openDeck();
  deck.drag(-300, span);
  // The page is at 0.97 here, yet a cancelled drag goes back however far it came.
  void deck.letGo();
  settle();
  expect(seen()).toEqual([0, 0, 0]);

  deck.drag(-300, span);
  deck.rest();
  expect(seen()).toEqual([0, 0, 0]);

  deck.drag(-300, span);
  const turned = deck.release(0);
  // The release had already decided to turn, so `rest` completes that turn, unlike the mere drag
  // above.
  deck.rest();
  await turned;
  expect(seen()).toEqual([1, 0, 0]);

  const left = deck.goToPage(2);
  deck.close();
  await left;
  // Below zero means that closing has stopped the frames, so none was left to draw.
  expect(settle()).toBeLessThan(0);
});
