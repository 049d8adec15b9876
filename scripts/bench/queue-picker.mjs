/*
 * Measures single taps in a picker that holds many loaded and many picked pictures. pickOnTheWay
 * prepares this inside the browser: it loads page after page, picks while scrolling down and
 * returns to the top. The measured taps then go to the first tile, whose state flips with each
 * one.
 */
import { longestStep, seenOn } from '../bench-steps.mjs';
import { touch } from './calendar.mjs';
import { median } from './first-screen.mjs';

const pictures = 1000;
const picks = 200;

/** Choosing pictures for a queue among very many. */
export async function measure({ openSignedIn, report }) {
  const page = await openSignedIn({ slowdown: 1 });
  const session = await page.context().newCDPSession(page);
  const seen = (testId) => seenOn(page, testId).first();
  for (const id of ['tab-miniApps', 'more-tile-reference_queues', 'rq-queue-303', 'rq-edit', 'rq-add-pose'])
    await seen(id).tap();
  const first = seen('rq-picker').locator('[aria-pressed]').first();
  await first.waitFor();
  // Only tiles near the screen stand in the page: they are picked on the way down.
  await seen('rq-picker').evaluate(pickOnTheWay, { pictures, picks });
  // Measured after the return to the top and used for all the taps, so the picker must not scroll
  // from here on.
  const box = await first.boundingBox();
  const tap = async () => {
    await page.waitForTimeout(500);
    return longestStep(page, async () => {
      await touch(session, box);
      await page.waitForTimeout(300);
    });
  };
  const times = { back: [], pick: [] };
  for (let run = 0; run < 7; run++) {
    // The first tile was picked on the way down, so the first tap takes it back and the second
    // picks it again.
    times.back.push(await tap());
    times.pick.push(await tap());
  }
  report(`queues: a pick among ${pictures} pictures with ${picks} picks`, median(times.pick), 'ms', 50);
  report('queues: one of them taken back', median(times.back), 'ms', 50);
  await page.context().close();
}

/** Runs in the page, and ends at the top again. */
async function pickOnTheWay(picker, { pictures, picks }) {
  const pause = () => new Promise((resolve) => setTimeout(resolve, 50));
  const perPage = 24;
  // The first 24 are there already; 41 clicks bring the number to 1008.
  for (let loaded = perPage; loaded < pictures; loaded += perPage) {
    const { scrollHeight } = picker;
    picker.querySelector('[data-testid=rq-picker-more]').click();
    // A greater height shows that the new tiles have come; until then another click would be too
    // early.
    while (picker.scrollHeight === scrollHeight) await pause();
  }
  for (let picked = 0; picked < picks; picker.scrollTop += 600) {
    await pause();
    // Cut to what is still wanted: with 190 picked, ten more are taken.
    const free = [...picker.querySelectorAll('[aria-pressed=false]')].slice(0, picks - picked);
    for (const tile of free) tile.click();
    picked += free.length;
  }
  picker.scrollTop = 0;
  await pause();
}
