/*
 * Measures the calendar on two pages, one after the other: at slowdown 4 the time from a day's
 * reply until it is painted, and at slowdown 1 the longest step while the time slider is dragged.
 * Both pages are brought to the same screen by openCalendar. timeFromDay runs in the browser and
 * has to be started before the click that asks for the next day, because it waits for a change of
 * aria-busy.
 */
import { longestStep } from '../bench-steps.mjs';
import { median } from './first-screen.mjs';

/** How soon the light of a day is seen, and how smoothly the sun follows a finger. */
export async function measure({ openSignedIn, report }) {
  const page = await openCalendar(openSignedIn, 4);
  const times = [];
  for (let run = 0; run < 5; run++) {
    await page.waitForTimeout(1000);
    const time = page.evaluate(timeFromDay);
    await page.getByTestId('cal-next').click();
    times.push(await time);
  }
  report('photo calendar: from the data of a day until it shows', median(times), 'ms', 300);
  await page.context().close();

  const calm = await openCalendar(openSignedIn, 1);
  report('photo calendar: longest step while the time is dragged', await dragTime(calm), 'ms', 50);
  await calm.context().close();
}

async function openCalendar(openSignedIn, slowdown) {
  const page = await openSignedIn({ slowdown });
  await page.getByTestId('tab-miniApps').click();
  await page.getByTestId('more-tile-shooting_tools').click();
  await page.getByTestId('cal-time').waitFor();
  return page;
}

/** A finger that goes to and fro on the slider. */
async function dragTime(page) {
  const slider = page.getByTestId('cal-time');
  await slider.evaluate((element) => element.scrollIntoView({ block: 'center' }));
  await page.waitForTimeout(2000);
  // Taken after the scrolling and the pause, as the touches below use these fixed coordinates.
  const { x, y, width, height } = await slider.boundingBox();
  const session = await page.context().newCDPSession(page);
  // Ways are fractions of the slider's width: at x 20 and width 300, 0.5 is 170. With none given
  // the list is empty, as touchEnd requires.
  const touch = (type, ...ways) => {
    const touchPoints = ways.map((way) => ({ x: x + way * width, y: y + height / 2 }));
    return session.send('Input.dispatchTouchEvent', { type, touchPoints });
  };
  const seen = new Set();
  const step = await longestStep(page, async () => {
    await touch('touchStart', 0.5);
    for (let move = 0; move <= 100; move++) {
      // Swings between 0.05 and 0.95 of the width, so the finger stays on the slider; 100 moves
      // make almost two full swings.
      await touch('touchMove', 0.5 + 0.45 * Math.sin(move / 8));
      if (move % 20 === 0) seen.add(await page.getByTestId('cal-now-time').textContent());
    }
    await touch('touchEnd');
  });
  // Six readings are taken. Without this check a slider that ignored the finger would pass as a
  // very smooth one.
  if (seen.size < 4) throw new Error('The time did not follow the finger.');
  return step;
}

/** Milliseconds from the reply with the next day until that day has been painted. */
async function timeFromDay() {
  // Drops the entries of earlier days, so that the find below meets the reply to this click.
  performance.clearResourceTimings();
  const day = document.querySelector('[data-testid="cal-noon"]').closest('[aria-busy]');
  await new Promise((resolve) => {
    const observer = new MutationObserver(() => {
      // Turning busy is a change too; the day is there when the value is back at false.
      if (day.getAttribute('aria-busy') !== 'false') return;
      observer.disconnect();
      // After the frame that paints it.
      requestAnimationFrame(() => setTimeout(resolve));
    });
    observer.observe(day, { attributes: true });
  });
  const reply = performance.getEntriesByType('resource').find(({ name }) => name.includes('/day?'));
  return performance.now() - reply.responseEnd;
}
