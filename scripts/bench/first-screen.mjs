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

/** A nearly empty page. With a query, the host lets no browser keep it without asking again. */
const barePage = 'closed.html?bare';

/**
 * How fast the app starts on a slow phone (its processor slowed four times) with a slow connection (150 ms a
 * round trip). The speed of this machine changes from run to run, so the times are compared with those of a
 * nearly empty page.
 */
export async function measure({ clientFolder, openPage, openSignedIn, report }) {
  const times = { bare: [], main: [], works: [], signIn: [], agreements: [], bareAgain: [], mainAgain: [] };
  const user = await openPhone(() => openSignedIn({ followsRequests: true }));
  const nobody = await openPhone(() => openPage({ followsRequests: true }));
  await nobody.former.getByTestId('firstrun-accept').click();
  await nobody.former.getByTestId('login-page').waitFor();
  for (const phone of [user, nobody]) await phone.leave();
  const { scripts } = await nobody.visit('./', 'signIn');
  // The sign-in page also loads the script of the main screen, for after the sign-in.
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

/**
 * A phone that has opened the app before, now with the slow connection. As on phones, each visit opens a new
 * page.
 */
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
  /**
   * Opens `path` and waits for the mark `last`. Gives the time at which each mark showed, and the scripts
   * that were requested by then.
   */
  const visit = async (path, last, reused) => {
    const { page } = reused ?? (await openSlowly());
    // The page reports the mark by itself: asking it again and again would slow it down.
    const isThere = page.waitForEvent('console', {
      predicate: (message) => message.text() === `seen: ${last}`,
    });
    await page.goto(new URL(path, start).href);
    await isThere;
    const scripts = await page.evaluate(listScripts, last);
    const seen = await page.evaluate(() => window.seen);
    // Lets the app finish its preloading, which would slow the next visit.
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
    // Lets the app finish its preloading, which would slow the first measured visit.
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

/** The scripts that were requested before this mark showed. */
const listScripts = (mark) =>
  performance
    .getEntriesByType('resource')
    .filter(({ startTime }) => startTime < window.seen[mark])
    .flatMap(({ name }) => /\/assets\/([^/]+\.js)$/.exec(name)?.[1] ?? []);

export const median = (values) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)];
