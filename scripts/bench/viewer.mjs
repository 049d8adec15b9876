/*
 * Drives the picture viewer by touch and reports its longest steps and its memory. measure
 * searches for a tag, opens the first work and switches to its original, then zooms, drags and
 * swipes on to nine more. Gestures are sent as raw touch events through the DevTools session by
 * pinch and drag, and originalShows holds each stage until the large picture has loaded. Memory
 * figures are differences from readings taken along the way, so the order of the stages matters.
 */
import { longestStep, seenOn, watchMemory } from '../bench-steps.mjs';

/** Only one picture was taken there: all works with this tag have an original of 48 megapixels. */
const scene = '影棚';

/** Originals in the viewer: how smoothly they open, zoom and move, and what memory they take. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1, followsRequests: true });
  const session = await page.context().newCDPSession(page);
  const memory = await watchMemory(page);
  const seen = (testId) => seenOn(page, testId).first();
  await page.goto(`${page.url()}?link=https://www.tavlo.test/search`);
  await seen(/^masonry-/).waitFor();
  await seen('search-query').fill(scene);
  const found = page.waitForResponse(/\/api\/images\?.*tags=/);
  await seen('search-query').press('Enter');
  await found;
  await page.waitForTimeout(3000);
  await seen(/^masonry-/).tap();
  await page.waitForTimeout(3000);
  await seen('detail-more').tap();
  await seen('menu-original').waitFor();

  const before = await memory.held();
  const opening = await longestStep(page, async () => {
    await seen('menu-original').tap();
    await originalShows(page);
  });
  report('viewer: longest step while an original of 48 megapixels opens', opening, 'ms', 50);
  report('viewer: memory while it opens, at most', memory.most() - before, 'MB');
  const first = await memory.held();
  report('viewer: memory once it stands', first - before, 'MB');

  const middle = { x: 206, y: 430 };
  const moving = await longestStep(page, async () => {
    // The fingers go from 40 to 220 pixels apart, a factor of 5.5.
    await pinch(session, middle, 20, 110);
    await page.waitForTimeout(300);
    // The ways cancel out, so the fingers travel as far left as right.
    for (const way of [-150, 150, -150, 150]) await drag(session, middle, way);
  });
  report('viewer: longest step while it is zoomed five times and moved', moving, 'ms', 50);
  // The reverse pinch comes before the swipes, which are meant to change the picture and not to
  // move an enlarged one.
  await pinch(session, middle, 110, 20);

  for (let count = 1; count < 10; count++) {
    await page.waitForTimeout(300);
    // Six steps of 25 pixels instead of thirty of 5 make this a quick swipe to the left.
    await drag(session, middle, -150, 6);
    await originalShows(page);
  }
  report('viewer: further memory after nine more of them', (await memory.held()) - first, 'MB');
  memory.stop();
  await page.context().close();
}

/** The original comes as a picture with 4096 pixels along its longer side. */
async function originalShows(page) {
  // This runs inside the page and can use nothing from this module. It compares the height alone,
  // so it counts on upright pictures.
  const isThere = () =>
    [...document.querySelectorAll('[data-current] img')].some(({ naturalHeight }) => naturalHeight === 4096);
  await page.waitForFunction(isThere, undefined, { polling: 250, timeout: 120_000 });
  await page.waitForTimeout(500);
}

async function touch(session, type, ...touchPoints) {
  await session.send('Input.dispatchTouchEvent', { type, touchPoints });
}

/** Two fingers, from that far beside the middle to that far. */
async function pinch(session, { x, y }, from, to) {
  // The span is half the distance between the fingers. Steady ids let the browser follow each
  // finger from event to event.
  const at = (span) => [
    { x: x - span, y, id: 0 },
    { x: x + span, y, id: 1 },
  ];
  await touch(session, 'touchStart', ...at(from));
  for (let step = 1; step <= 30; step++)
    await touch(session, 'touchMove', ...at(from + ((to - from) * step) / 30));
  await touch(session, 'touchEnd');
}

async function drag(session, { x, y }, way, steps = 30) {
  // The path is centred on x: with x 206 and way -150 it runs from 281 to 131.
  await touch(session, 'touchStart', { x: x - way / 2, y });
  for (let step = 1; step <= steps; step++) {
    await touch(session, 'touchMove', { x: x - way / 2 + (way * step) / steps, y });
  }
  // No points are passed, as the protocol wants an empty list when the touch ends.
  await touch(session, 'touchEnd');
}
