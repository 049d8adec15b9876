import { readFileSync } from 'node:fs';
import { gzipSync } from 'node:zlib';

/** What a start shows, one after the other. */
const marks = {
  bare: 'body > a',
  agreements: '[data-testid="firstrun-accept"]',
  signIn: '[data-testid="login-page"]',
  main: '[data-testid="main-shell"]:not([inert])',
  works: '[data-testid="home-grid-recommended"] [data-testid^="masonry-"]',
};

/** With a question mark the host has browsers ask for it each time. */
const barePage = 'closed.html?bare';

/**
 * Starts on a slow phone with a slow line: the processor slowed four times, 150 ms a round trip. The machine's own
 * speed changes from run to run: a bare page of the same host is the floor.
 */
export async function measure({ clientFolder, openPage, openSignedIn, report }) {
  const times = { bare: [], main: [], works: [], signIn: [], agreements: [], bareAgain: [], mainAgain: [] };
  const user = await openPhone(() => openSignedIn({ followsRequests: true }));
  const nobody = await openPhone(() => openPage({ followsRequests: true }));
  await nobody.former.getByTestId('firstrun-accept').click();
  await nobody.former.getByTestId('login-page').waitFor();
  for (const phone of [user, nobody]) await phone.leave();
  const { scripts } = await nobody.visit('./', 'signIn');
  // The main screen's comes with it, for whoever signs in.
  const needed = scripts.filter((name) => !name.startsWith('main-'));
  const packed = needed.map((name) => gzipSync(readFileSync(`${clientFolder}/assets/${name}`)).length);
  const bytes = packed.reduce((sum, length) => sum + length, 0);
  report('script of the first screen, gzip', bytes / 1000, 'kB', 70);
  for (let run = 0; run < 7; run++) {
    times.bare.push((await user.visit(barePage, 'bare')).bare);
    const { main, works } = await user.visit('./', 'works');
    times.main.push(main);
    times.works.push(works - main);
    times.signIn.push((await nobody.visit('./', 'signIn')).signIn);
  }
  const reused = await user.openSlowly();
  for (let run = 0; run < 7; run++) {
    times.bareAgain.push((await user.visit(barePage, 'bare', reused)).bare);
    times.mainAgain.push((await user.visit('./', 'works', reused)).main);
  }
  for (let run = 0; run < 5; run++) {
    await nobody.forgetAll();
    times.agreements.push((await nobody.visit('./', 'agreements')).agreements);
  }
  const bare = median(times.bare);
  report('slow phone, slow line: a bare page', bare, 'ms');
  report('second visit: the main screen, beside the bare page', median(times.main) / bare, 'times', 1.5);
  const again = median(times.mainAgain) / median(times.bareAgain);
  report('the same in a page that had the app before', again, 'times', 1.5);
  report('from there until the first works', median(times.works), 'ms', 500);
  report('second visit: the sign-in page, beside the bare page', median(times.signIn) / bare, 'times');
  report('first visit, beside the bare page', median(times.agreements) / bare, 'times', 2.2);
  for (const { context } of [user, nobody]) await context.close();
}

/** A phone that has been there before, now with the slow line. As on phones, a visit is a page of its own. */
async function openPhone(open) {
  const former = await open();
  const start = former.url();
  const context = former.context();
  await context.addInitScript(followScreen, marks);
  const openSlowly = async () => {
    const page = await context.newPage();
    const session = await context.newCDPSession(page);
    await session.send('Emulation.setCPUThrottlingRate', { rate: 4 });
    await session.send('Network.enable');
    const line = { latency: 150, downloadThroughput: -1, uploadThroughput: -1 };
    await session.send('Network.emulateNetworkConditions', { offline: false, ...line });
    return { page, session };
  };
  /** When each of the marks came into sight, once the last one has, and the scripts that took. */
  const visit = async (path, last, reused) => {
    const { page } = reused ?? (await openSlowly());
    // Whoever looked into the page meanwhile would hold it up.
    const isThere = page.waitForEvent('console', {
      predicate: (message) => message.text() === `seen: ${last}`,
    });
    await page.goto(new URL(path, start).href);
    await isThere;
    const scripts = await page.evaluate(listScripts, last);
    const seen = await page.evaluate(() => window.seen);
    // What the app fetches ahead belongs to this visit.
    await page.waitForTimeout(1000);
    if (!reused) await page.close();
    return { ...seen, scripts };
  };
  const forgetAll = async () => {
    const { page, session } = await openSlowly();
    await session.send('Network.clearBrowserCache');
    await session.send('Storage.clearDataForOrigin', { origin: new URL(start).origin, storageTypes: 'all' });
    await page.close();
  };
  const leave = async () => {
    // What it still fetches belongs to the visit before.
    await former.waitForTimeout(1000);
    await former.close();
  };
  return { context, former, leave, openSlowly, visit, forgetAll };
}

/** Runs in the page before the app does. */
function followScreen(marks) {
  window.seen = {};
  const look = () => {
    for (const [name, selector] of Object.entries(marks)) {
      if (name in window.seen || !document.querySelector(selector)) continue;
      window.seen[name] = 0;
      // After the frame that shows it.
      setTimeout(() => {
        window.seen[name] = performance.now();
        console.log(`seen: ${name}`);
      });
    }
    requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}

/** What had been asked for by then. */
const listScripts = (mark) =>
  performance
    .getEntriesByType('resource')
    .filter(({ startTime }) => startTime < window.seen[mark])
    .flatMap(({ name }) => /\/assets\/([^/]+\.js)$/.exec(name)?.[1] ?? []);

export const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
