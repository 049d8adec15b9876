/*
 * Draws the owner's page into a real layout and checks it by counting elements, measuring boxes
 * and asking what lies at a point. Each test gets its page from `openOwner`, which puts all given
 * blocks on a single cover page. Only the last test sets a length for the intro, and it then moves
 * the animations by hand.
 */
import { expect, test } from 'vitest';
import { AppScopeContext } from '../../../app-scope.ts';
import { testApp } from '../../../test-app.ts';
import { showView } from '../../../ui/test-view.ts';
import type { JsonObject } from '../../../values/json.ts';
import { IntroClockScope } from '../../intro/intro-clock.tsx';
import { CardView } from '../../model/card-view.ts';
import { cardPages } from '../../model/read-card.ts';
import { PolaroidPage } from './polaroid-page.tsx';

/** The page that introduces the owner, in the size in which it was drawn. */
async function openOwner(json: JsonObject, lengthMs?: number) {
  const { app } = await testApp();
  const blocks = [...(Array.isArray(json.blocks) ? json.blocks : [])];
  // The page refers to blocks by ids in text form, while the tests write them as numbers.
  const items = blocks.map(({ id }) => ({ id: String(id) }));
  const pages = [{ role: 'cover', items }];
  // The order matters: `json` may replace the layout, but not the pagination built here.
  const card = new CardView({ layout: { key: 'polaroid' }, ...json, pagination: { pages } });
  return showView(
    <AppScopeContext.Provider value={app}>
      <IntroClockScope lengthMs={lengthMs} onEnd={() => {}}>
        <div style={{ display: 'flex', width: '402px', height: '874px' }}>
          <PolaroidPage card={card} page={cardPages(card)[0]} number={1} count={2} />
        </div>
      </IntroClockScope>
    </AppScopeContext.Provider>,
  );
}

// The owner's own print is a figure too, so each count is one more than the photos beside it: one
// work gives 2, and three covers give 3 because the third is left out.
test.each([
  ['one work', { polaroid_works: ['/1.jpg'], header: { cover_images: ['/2.jpg', '/3.jpg'] } }, 2],
  ['covers alone', { header: { cover_images: ['/1.jpg', '/2.jpg', '/3.jpg'] } }, 3],
  ['nothing', {}, 1],
])('beside the owner hang up to two photos: %s', async (_, json, count) => {
  expect((await openOwner(json)).querySelectorAll('figure')).toHaveLength(count);
});

test('links hang on strings of four, in front of all other blocks', async () => {
  const link = (id: number) => ({ id, type: 'link', config: { label: `链接 ${id}` } });
  const text = { id: 9, type: 'copy_text', config: { label: '群号', text: '1024' } };
  // The text block is given second, between the links, so the test fails if blocks merely keep
  // their order.
  const place = await openOwner({ blocks: [link(1), text, ...[2, 3, 4, 5, 6].map(link)] });
  const tops = [1, 2, 3, 4, 5, 6].map((id) =>
    Math.round(place.querySelector(`[data-testid=card-link-${id}]`)!.getBoundingClientRect().top),
  );
  // Picks the tops of links 1 and 5, the first link of each row.
  const [first, , , , second] = tops;
  expect(tops).toEqual([first, first, first, first, second, second]);
  expect(second).toBe(first! + 150);
  const order = place.textContent!;
  expect(order.indexOf('群号')).toBeGreaterThan(order.indexOf('链接 6'));
});

test("the owner's photo slides out of the camera, and then hangs by its clip", async () => {
  const place = await openOwner({ owner: { username: 'lin' } }, 2200);
  const slot = place.querySelector('[data-testid=card-intro-slot]')!.getBoundingClientRect();
  const print = place.querySelector('figure')!;
  // Tells whether the print is the topmost thing at height `y`, in the middle of the slot, at a
  // moment of the intro. All animations are paused and set to the same time, so the answer doesn't
  // depend on how fast the test runs.
  const isSeen = (ms: number, y: number) => {
    for (const motion of document.getAnimations()) {
      motion.pause();
      motion.currentTime = ms;
    }
    return print.contains(document.elementFromPoint((slot.left + slot.right) / 2, y));
  };
  const [above, below] = [slot.top - 2, slot.bottom + 2];
  // At 90 ms nothing of the print has come out yet. From 200 to 700 ms it shows below the slot,
  // while the part above must stay hidden.
  expect(isSeen(90, below)).toBe(false);
  for (const ms of [200, 300, 450, 700])
    expect([isSeen(ms, above), isSeen(ms, below)]).toEqual([false, true]);
  // By now only the clip stands out above the photo.
  expect(isSeen(2000, below)).toBe(true);
});
