/*
 * Opens a work five times and turns its picture five times, reporting a median for each, then the
 * longest task during the turns and the vertical swipes after them. The processor is really slowed
 * here, so times count as they come, with no factor. Each timing starts waiting in the page before
 * its touch is sent, and is awaited afterwards.
 */
import { followSteps, seenOn } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

/** So long the former picture takes to slide out. */
const slideMs = 160;

/** The page of a work: how soon its picture stands, and how smoothly it moves. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 4 });
  const session = await page.context().newCDPSession(page);
  const seen = (testId) => seenOn(page, testId);
  await seen('tab-search').click();
  const tiles = seen(/^masonry-/);
  await tiles.nth(3).waitFor();
  await page.waitForTimeout(2000);

  const opened = [];
  for (let run = 0; run < 5; run++) {
    // Not awaited yet: the listener has to be there before the tap.
    const picture = page.evaluate(timeToPicture, 'click');
    await tiles.nth(run % 4).tap();
    opened.push(await picture);
    await page.waitForTimeout(1000);
    await seen('detail-close').tap();
    await page.waitForTimeout(1000);
  }
  report('work: from the tap until its picture stands', median(opened), 'ms', 200);

  await tiles.first().tap();
  await page.waitForTimeout(1000);
  const turned = [];
  await followSteps(page);
  for (let run = 0; run < 5; run++) {
    const picture = page.evaluate(timeToPicture, 'pointerup');
    await swipe(session, [350, 400], [100, 400]);
    // A total of 260 ms counts as 100.
    turned.push((await picture) - slideMs);
    await page.waitForTimeout(800);
  }
  report('work: from a picture that has slid out until the next one stands', median(turned), 'ms', 200);
  for (let run = 0; run < 3; run++) {
    await swipe(session, [200, 830], [200, 300]);
    await page.waitForTimeout(800);
    await swipe(session, [200, 190], [200, 700]);
    await page.waitForTimeout(800);
  }
  // The observer hears only of tasks from 50 ms up, so 0 means there was none.
  const longest = await page.evaluate(() => window.longestStep);
  report('work: longest step while it is turned and the sheet is drawn up and down', longest, 'ms', 50);
  await page.context().close();
}

/** A finger that moves by as much in each frame. */
async function swipe(session, from, to) {
  const steps = 12;
  const touch = (type, ...touchPoints) => session.send('Input.dispatchTouchEvent', { type, touchPoints });
  const at = (step) => {
    // Step 3 of 12 from 350 to 100 gives 287.5.
    const [x, y] = from.map((start, axis) => start + ((to[axis] - start) * step) / steps);
    return { x, y };
  };
  await touch('touchStart', at(0));
  for (let step = 1; step <= steps; step++) await touch('touchMove', at(step));
  await touch('touchEnd');
}

/** Milliseconds from the next such event until a work's picture that wasn't there has been painted. */
function timeToPicture(event) {
  // Runs inside the page, so it can use nothing from this module.
  const find = () => document.querySelector('[data-testid^="stage-"] img');
  const known = find();
  return new Promise((resolve) => {
    const begin = ({ timeStamp }) => {
      const look = () => {
        const picture = find();
        // Looks again each frame while the picture is missing, loading or still the former
        // element; the timer then lets the frame be painted first.
        if (!picture?.complete || picture === known) requestAnimationFrame(look);
        else requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - timeStamp)));
      };
      look();
    };
    document.addEventListener(event, begin, { once: true, capture: true });
  });
}
