/*
 * Measures two separate things, each in a signed-in page of its own: how long after the card's
 * data the last font is added, and how many elements and how much memory remain after repeated
 * visits. For the fonts, a wrapper around document.fonts.add notes the time of each addition in
 * window.lastFontAt. For the visits, the same card is opened and closed twenty times within one
 * document, and two readings are compared.
 */
import { seenOn } from '../bench-steps.mjs';

/** A paged card with display fonts of its own. */
const ticket = 'shanlan';

/** When a first visitor has the card's fonts, and what twenty visits leave behind. */
export async function measure({ openSignedIn, report }) {
  await measureFonts(openSignedIn, report);
  await measureVisits(openSignedIn, report);
}

async function measureFonts(openSignedIn, report) {
  const page = await openSignedIn({ slowdown: 1 });
  await page.addInitScript(noteFonts);
  const session = await page.context().newCDPSession(page);
  // The protocol wants bytes per second: 10 × 1024 × 1024 bits / 8 = 1,310,720.
  const megabits = (10 * 1024 * 1024) / 8;
  await session.send('Network.emulateNetworkConditions', {
    offline: false,
    latency: 50,
    downloadThroughput: megabits,
    uploadThroughput: megabits,
  });
  const { origin, pathname } = new URL(page.url());
  await page.goto(`${origin}${pathname}?link=https://www.tavlo.test/u/${ticket}`);
  await page.getByTestId('card-view').waitFor();
  // Until none has come for a while.
  await page.waitForFunction(() => window.lastFontAt && performance.now() - window.lastFontAt > 2000);
  // Counts up to the last font and not to the present moment, so the two quiet seconds waited
  // above don't enter the result.
  const wait = await page.evaluate(() => {
    const data = performance.getEntriesByType('resource').find(({ name }) => name.endsWith('/card'));
    return window.lastFontAt - data.responseEnd;
  });
  report('ticket card: from its data to the last of its fonts, over 10 Mbit/s', wait, 'ms', 1500);
  await page.context().close();
}

function noteFonts() {
  const { add } = document.fonts;
  document.fonts.add = function (face) {
    window.lastFontAt = performance.now();
    // The browser's own add works only when called on the font set, hence the call with this.
    return add.call(this, face);
  };
}

async function measureVisits(openSignedIn, report) {
  const page = await openSignedIn({ slowdown: 1 });
  const on = (id) => seenOn(page, id).first();
  const session = await page.context().newCDPSession(page);
  await session.send('Performance.enable');
  const held = async () => {
    await page.waitForTimeout(1000);
    // Collects first, so that the figures hold what is still referenced and not garbage that
    // happens to be waiting.
    await session.send('HeapProfiler.collectGarbage');
    const { metrics } = await session.send('Performance.getMetrics');
    const metric = (wanted) => metrics.find(({ name }) => name === wanted).value;
    return { heap: metric('JSHeapUsedSize') / 1024, nodes: metric('Nodes') };
  };
  await on('top-menu').click();
  await on('drawer-creator').click();
  let second;
  for (let visit = 1; visit <= 20; visit++) {
    await on('card-home-mycard').click();
    await on('card-view').waitFor();
    await page.waitForTimeout(300);
    await on('card-back').click();
    await page.getByTestId('card-view').waitFor({ state: 'detached' });
    // The baseline is taken after the second visit, so whatever the first two load once and keep
    // isn't counted. The limit of 50 elements over the other 18 allows fewer than three a visit.
    if (visit === 2) second = await held();
  }
  const last = await held();
  report('cards: elements that 18 more visits leave behind', last.nodes - second.nodes, '', 50);
  report('cards: memory that 18 more visits leave behind', last.heap - second.heap, 'KiB', 1024);
  await page.context().close();
}
