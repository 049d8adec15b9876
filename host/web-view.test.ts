/*
 * Drives a real browser against a test host and checks how the app's web view and the service's
 * pages behave together. Each test hands `startWithPages` a table of service pages; a small app in
 * the top page creates the view and writes what its callbacks hear to `events`, one line of text
 * per call. Tests act in the page's frame or on the view, wait with `until` for a line to appear,
 * then take the lines and compare them. Taking the lines empties the list, so the order counts:
 * `until` is content with an old line that nobody took.
 */
import { once } from 'node:events';
import http, { type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import type { Frame, Page } from 'playwright';
import { expect, onTestFinished, test } from 'vitest';
import type { WebView } from '../src/platform/web-view.ts';
import { buildForBrowser } from './test-browser.ts';
import { startGateway } from './test-gateway.ts';
import { makeClient, startTestHost } from './test-host.ts';

/**
 * One build and one browser serve the whole run. What keeps the tests apart is the context that
 * `startWithPages` makes for each of them.
 */
const built = buildForBrowser('web-view.ts');

/** What the app in the test page sees; it lets every navigation go on that is not in `refused`. */
interface TestApp {
  view: WebView;
  events: string[];
  /**
   * Whole addresses, compared with `url.href`; a refused address is still noted as "asked".
   */
  refused: string[];
  /**
   * Runs when a message reaches the app's window, ahead of the same kind of listener that the view
   * adds later, because `startApp` registers its own before it creates the view.
   */
  beforeMessage?: (() => void) | undefined;
}

/**
 * Kept as text because it runs in the browser as `assets/app.js`, where the import finds the built
 * view beside it. `window.app` is set last, so whoever sees it can rely on the view being in the
 * document. `chooseFiles` picks two files for an input that takes several and none for the others,
 * which gives the tests both a choice and a cancelled one.
 */
const startApp = `
  import { createWebView } from './web-view.js';
  const events = [], refused = [];
  const note = (name) => (...values) => void events.push([name, ...values.map(String)].join(' '));
  window.addEventListener('message', () => window.app.beforeMessage?.());
  const view = createWebView({
    decideNavigation: async (url) => { note('asked')(url); return !refused.includes(url.href); },
    pageLeaving: note('leaving'),
    pageStarted: note('started'),
    pageFinished: note('finished'),
    connectionFailed: note('lost'),
    httpFailed: note('failed'),
    bridgeMessage: note('bridge'),
    backPressed: note('back'),
    chooseFiles: async (request) => {
      note('files')(JSON.stringify(request));
      return request.multiple ? [new File(['one'], '一.png'), new File(['two'], 'b.png')] : [];
    },
  }, 'Phone TavloApp/1');
  document.body.append(view.element);
  window.app = { view, events, refused };
`;

/**
 * Keys are paths without the query. A text is served as HTML with status 200, while a function
 * writes the whole response itself and may also leave it open or cut the connection.
 */
type Pages = Readonly<
  Record<string, string | ((request: IncomingMessage, response: ServerResponse) => void)>
>;

interface TestBrowser {
  /**
   * Globals that are deleted from the window of each new document, to stand for browsers that
   * don't have them.
   */
  readonly lacking?: readonly string[];
  readonly userAgent?: string;
  readonly isBehindGateway?: boolean;
}

/**
 * Only this text makes the browser look like a phone; the engine is the same in all the rows
 * below.
 */
const androidPhone = 'Mozilla/5.0 (Linux; Android 14; Pixel 7) Chrome/130.0.0.0 Mobile Safari/537.36';

/** They differ in how the app hears of back, and in what the pages know of their history. */
const browsers: readonly (readonly [string, TestBrowser])[] = [
  ["an Android phone's browser", { userAgent: androidPhone }],
  ['a new browser', {}],
  ['a browser without close watchers', { lacking: ['CloseWatcher'] }],
  ['a browser without the Navigation API too', { lacking: ['CloseWatcher', 'navigation'] }],
];

/**
 * The app with a web view on the service's pages. `open` loads a page; `events` then gives only what happened
 * since.
 */
async function startWithPages(pages: Pages, { lacking = [], userAgent, isBehindGateway }: TestBrowser = {}) {
  const clientFolder = makeClient({
    'index.html':
      '<!doctype html><html><head></head><body><script type="module" src="assets/app.js"></script></body></html>',
    'assets/app.js': startApp,
    'assets/web-view.js': built.code,
  });
  const host = await startTestHost(
    (request, response) => {
      // The query is cut off for the lookup, so "/home?a=1" finds "/home". Only the query goes:
      // the path "//evil.example/" stays whole and needs a key of its own.
      const page = pages[(request.url ?? '').split('?')[0]!];
      if (typeof page === 'function') page(request, response);
      else
        response
          .writeHead(page === undefined ? 404 : 200, { 'content-type': 'text/html' })
          .end(page ?? 'none');
    },
    { clientFolder },
  );
  // A new context has its own cookies, storage and history, so nothing of one test shows up in the
  // next.
  const context = await built.browser.newContext({ hasTouch: true, userAgent });
  onTestFinished(() => context.close());
  // Init scripts run in each document before its own scripts, in frames too, so both the app and
  // the pages miss these globals. `Reflect.deleteProperty` returns false where plain `delete`
  // could throw in strict code.
  await context.addInitScript((names) => {
    for (const name of names) Reflect.deleteProperty(window, name);
  }, lacking);
  const page = await context.newPage();
  // With a gateway, a test puts a path into `lost` to have trouble with the next request for it.
  // Without one, the list is a plain empty array that nothing reads.
  const { address, lost } = isBehindGateway ? await startGateway(host) : { address: host.address, lost: [] };
  await page.goto(address);
  await page.waitForFunction('window.app');
  // `splice(0)` reads and empties the list in one step inside the page, so an event that arrives
  // between two calls is neither lost nor given twice.
  const events = () => page.evaluate(() => (window as unknown as { app: TestApp }).app.events.splice(0));
  const load = (address: string) =>
    page.evaluate((url) => (window as unknown as { app: TestApp }).app.view.load(new URL(url)), address);
  // The old events go first, since `until` would otherwise be content with the "finished" of the
  // page before. Relative addresses are resolved at the service's main origin; full ones stay as
  // they are. `frames()` begins with the app's own frame, so the entry at 1 is the view's, also
  // when the page holds frames itself.
  const open = async (address: string): Promise<Frame> => {
    await events();
    await load(new URL(address, 'https://www.tavlo.test').href);
    await until(page, 'finished');
    return page.frames()[1]!;
  };
  return { page, events, load, open, host, lost };
}

/**
 * Matches the beginning of a line, so a test may wait for any "bridge" or just for "bridge
 * nothing". It leaves the events in the list. Take the old ones first if the wait is for a new
 * one.
 */
const until = (page: Page, event: string) =>
  page.waitForFunction(
    (wanted) => (window as unknown as { app: TestApp }).app.events.some((one) => one.startsWith(wanted)),
    event,
  );

test('the service sees a browser under its own address, and its page a phone; the session holds until cleared', async () => {
  // Keyed by address with the query. A second request for the same address replaces the first,
  // which the last `post` below relies on.
  const seen: Record<string, unknown> = {};
  const note = (request: IncomingMessage) => {
    const { host, cookie, origin, referer, 'user-agent': agent } = request.headers;
    seen[request.url!] = [host, cookie, origin, referer, agent];
  };
  const { page, events, open, host } = await startWithPages({
    '/app/session': (request, response) => {
      note(request);
      // Neither cookie would work unchanged: the first is bound to another domain and to "/app",
      // yet "/home" has to receive it. Without the prefix and over plain http, `toBrowserCookie`
      // makes "sid=1; HttpOnly; Path=/; SameSite=Lax" of it. `HttpOnly` stays, so the page's
      // script sees only "csrf=2".
      const cookies = [
        'sid=1; Domain=tavlo.test; Path=/app; Secure; HttpOnly; SameSite=None',
        'csrf=2; Max-Age=99',
      ];
      const location = 'https://www.tavlo.test/home?a=1';
      response.writeHead(302, { location, 'set-cookie': cookies, 'referrer-policy': 'same-origin' }).end();
    },
    '/home': (request, response) => {
      note(request);
      // Both `x-frame-options` and `frame-ancestors` forbid the app's frame, and `script-src`
      // allows only scripts with this nonce. The page shows up, with the host's script running,
      // only if all three are dealt with on the way.
      response.writeHead(200, {
        'content-type': 'text/html',
        'x-frame-options': 'DENY',
        'content-security-policy':
          "default-src 'none'; connect-src https:; script-src 'nonce-n'; frame-ancestors 'none'",
      });
      // The page's first script notes what it finds. `TavloApp` and the app's user agent must be
      // there already, so the host's script has to run before it.
      const first = 'window.first = [typeof TavloApp, navigator.userAgent, document.cookie]';
      // The "<head>" inside the comment is a decoy: a script put there would never run. The
      // expected index 0 means that a script stands at the very start of the real head.
      response.end(`<!-- <head> --><!doctype html><html lang="zh"><head><script nonce="n">${first}</script>`);
    },
    '/api/x': (request, response) => {
      note(request);
      // Passed on, this header would make the browser delete all cookies of the origin, including
      // the one of the other program that the last check looks for.
      response.writeHead(200, { 'clear-site-data': '"*"' }).end('{}');
    },
  });
  const frame = await open('/app/session?code=c');
  expect(await frame.evaluate('[window.first, document.head.innerHTML.indexOf("<script")]')).toEqual([
    ['object', 'Phone TavloApp/1', 'csrf=2'],
    0,
  ]);
  expect(await events()).toEqual(
    ['started', 'finished'].map((name) => `${name} https://www.tavlo.test/home?a=1`),
  );
  // Clearing is asked for by the app's own page, while `post` runs in the frame and so comes from
  // a page of the service.
  const clear = () => page.evaluate(() => fetch('/client/web/clear-cookies', { method: 'POST' }));
  const post = () => frame.evaluate(() => fetch('/api/x', { method: 'POST' }).then((reply) => reply.text()));
  // Another program on this machine has cookies here too.
  await page.context().addCookies([{ name: 'other', value: 'program', url: host.address }]);
  // The page limits its cookie to "/home", but "/api/x" has to get it too: cookies set by scripts
  // also end up with the path "/".
  await frame.evaluate('document.cookie = "own=3; path=/home"');
  await post();
  const agent = 'Phone TavloApp/1';
  // The pages opened by the app carry no origin or referer, so the service learns nothing of the
  // app's address. For the page's own request both are given as addresses of the service.
  expect(seen).toEqual({
    '/app/session?code=c': ['www.tavlo.test', undefined, undefined, undefined, agent],
    '/home?a=1': ['www.tavlo.test', 'sid=1; csrf=2', undefined, undefined, agent],
    '/api/x': [
      'www.tavlo.test',
      'sid=1; csrf=2; own=3',
      'https://www.tavlo.test',
      'https://www.tavlo.test/home?a=1',
      agent,
    ],
  });
  await clear();
  await post();
  // The host, origin, referer and agent are the same as before, so the `undefined` can only be the
  // cookie header.
  expect(seen['/api/x']).toContain(undefined);
  expect((await page.context().cookies()).map(({ name }) => name)).toContain('other');
});

test.each(browsers)(
  'in %s the app decides where a page may go, new windows and redirects included',
  async (_, browser) => {
    // The link `odd` has a path that begins with two slashes. Shortened to "//evil.example/", it
    // would mean another host to the browser, so it must stay a path. The redirect of "/away" is
    // the opposite case: there, "//pay.example/x" does mean another host.
    const links = `
    <a id="next" href="/next">next</a> <a id="twin" href="https://tavlo.test/next?twin">twin</a>
    <a id="new" href="/next?new" target="_blank">new</a> <a id="call" href="tel:123">call</a>
    <a id="part" href="#part">part</a> <a id="out" href="/out">out</a>
    <a id="away" href="/away">away</a> <a id="odd" href="https://www.tavlo.test//evil.example/">odd</a>
    <form id="search" action="/next"><input name="q" value="x"></form>
    <form id="save" action="https://www.tavlo.test/next?saved" method="post"></form>
    <form id="pay" action="https://pay.example/x" method="post"><button>pay</button></form>`;
    const pages: Pages = {
      '/links': links,
      '/next': 'next',
      '/out': (_, response) => response.writeHead(302, { location: 'https://pay.example/x' }).end(),
      '/away': (_, response) => response.writeHead(302, { location: '//pay.example/x' }).end(),
      '//evil.example/': 'odd',
    };
    const { page, events, open } = await startWithPages(pages, browser);
    const own = 'https://www.tavlo.test';
    const shown = (url: string) => [`started ${url}`, `finished ${url}`];
    // Each key is a script for the frame, in which elements are reached by their ids. A link out
    // of the service is asked about twice: first its own address, then the one that the redirect
    // leads to. As the second is refused, "/links" is shown again. A form sent by POST isn't asked
    // about within the service; the app hears only that the page is leaving.
    const cases: Readonly<Record<string, readonly string[]>> = {
      'next.click()': [`asked ${own}/next`, ...shown(`${own}/next`)],
      'twin.click()': ['asked https://tavlo.test/next?twin', ...shown('https://tavlo.test/next?twin')],
      'document.getElementById("new").click()': [`asked ${own}/next?new`, ...shown(`${own}/next?new`)],
      'window.open("/next?opened")': [`asked ${own}/next?opened`, ...shown(`${own}/next?opened`)],
      'search.submit()': [`asked ${own}/next?q=x`, ...shown(`${own}/next?q=x`)],
      'save.requestSubmit()': ['leaving undefined', ...shown(`${own}/next?saved`)],
      'part.click(); next.click()': [`asked ${own}/next`, ...shown(`${own}/next`)],
      'out.click()': [`asked ${own}/out`, 'asked https://pay.example/x', ...shown(`${own}/links`)],
      'away.click()': [`asked ${own}/away`, 'asked https://pay.example/x', ...shown(`${own}/links`)],
      'odd.click()': [`asked ${own}//evil.example/`, ...shown(`${own}//evil.example/`)],
    };
    await page.evaluate(() => {
      (window as unknown as { app: TestApp }).app.refused.push('tel:123', 'https://pay.example/x');
    });
    // Every action needs a fresh "/links", since the one before led away from it. The events of
    // this opening are dropped, so `until` waits for the page that the action brings.
    for (const [action, expected] of Object.entries(cases)) {
      const frame = await open('/links');
      await events();
      await frame.evaluate(`void (() => { ${action} })()`);
      await until(page, 'finished');
      expect(await events(), action).toEqual(expected);
    }
    const frame = await open('/links');
    // A refused address brings no new page and thus no "finished". The test waits for the question
    // instead, and then checks that the frame still shows "/links".
    for (const [link, address] of [
      ['#call', 'tel:123'],
      ['#pay button', 'https://pay.example/x'],
    ]) {
      await events();
      await frame.click(link!);
      await until(page, 'asked');
      expect([await events(), frame.url().endsWith('/links')]).toEqual([[`asked ${address}`], true]);
    }
  },
);

test('a page talks to the app, and has its files and the scripts of the shell from it', async () => {
  // The inner frame sends the app a message in the form of a genuine one. "forged" must not turn
  // up among the events at the end: only the view's own page may speak to the app.
  const { page, events, open } = await startWithPages({
    '/page': `
      <a id="file" download href="/f.zip">file</a><form action="/logout" method="post"><button>out</button></form>
      <input id="many" type="file" accept="image/*,.pdf" multiple> <label for="one">one</label>
      <input id="one" type="file" capture> <button id="bell" onclick="TavloApp.postMessage('bell')">bell</button>
      <iframe src="/inner"></iframe><div style="height: 3000px"></div>`,
    '/inner': `<script>parent.parent.postMessage({ webView: true, type: 'bridge', text: 'forged' }, '*')</script>`,
  });
  const frame = await open('/page');
  const run = (script: object) =>
    page.evaluate((one) => (window as unknown as { app: TestApp }).app.view.runScript(one as never), script);
  await events();
  await frame.evaluate(`window.changes = 0; addEventListener('tavlo-data-mode', () => window.changes++)`);
  // The repeated shim must do no harm, and the mode is switched on twice with the cookies cleared
  // in between. The cookie has to come back the second time, but `changes` stays at 1, since the
  // mode itself hasn't changed.
  for (const script of [{ name: 'shim' }, { name: 'shim' }, { name: 'lowData', enabled: true }])
    await run(script);
  // Signing out deletes the cookies, but not the page's storage.
  await page.evaluate(() => fetch('/client/web/clear-cookies', { method: 'POST' }));
  await run({ name: 'lowData', enabled: true });
  // The click is the last script, and the message of its button is the sign to go on and look at
  // the state.
  await run({ name: 'click', selector: '#bell' });
  await until(page, 'bridge');
  const state = '[document.cookie, localStorage.tavlo_low_data, window.changes]';
  expect(await frame.evaluate(state)).toEqual(['tavlo_low_data=1', '1', 1]);
  const isAllowed = (feature: string) => frame.evaluate(`document.featurePolicy.allowsFeature('${feature}')`);
  expect(await Promise.all(['camera', 'geolocation', 'clipboard-write'].map(isAllowed))).toEqual([
    false,
    false,
    true,
  ]);

  await frame.click('#file');
  // The selector matches several buttons and takes the first, the one of the logout form.
  await frame.click('button');
  await frame.evaluate(() => {
    const pull = (type: string, y: number) => {
      const finger = new Touch({ identifier: 1, target: document.body, clientY: y });
      const touches = type === 'touchend' ? [] : [finger];
      document.body.dispatchEvent(new TouchEvent(type, { touches, changedTouches: [finger], bubbles: true }));
    };
    // Two pulls from the top of the page, from 10 to 120 and from 10 to 121. The events hold a
    // single "pull_refresh" for both, so the limit lies between 110 and 111 pixels.
    for (const distance of [110, 111]) {
      pull('touchstart', 10);
      pull('touchmove', 10 + distance);
      pull('touchend', 10 + distance);
    }
  });
  await frame.evaluate(
    `many.onchange = () => TavloApp.postMessage([...many.files].map((file) => file.name))`,
  );
  // The app returns no files for this input, and the page has to hear of that as a cancelled
  // choice.
  await frame.evaluate(`one.oncancel = () => TavloApp.postMessage('nothing chosen')`);
  await frame.click('#many');
  await frame.click('label');
  await until(page, 'bridge nothing');
  // This input is never put into the document, so a listener on the document would not hear its
  // click. The app must still be asked for files.
  await frame.evaluate(`Object.assign(document.createElement('input'), { type: 'file' }).click()`);
  await frame.click('#bell');
  await page.keyboard.press('Escape');
  await until(page, 'back');
  expect(await events()).toEqual([
    'bridge bell',
    'bridge {"action":"download","url":"https://www.tavlo.test/f.zip"}',
    'bridge {"action":"logout"}',
    'bridge {"action":"pull_refresh"}',
    'files {"acceptTypes":["image/*",".pdf"],"multiple":true,"capture":false}',
    'bridge 一.png,b.png',
    'files {"acceptTypes":[],"multiple":false,"capture":true}',
    'bridge nothing chosen',
    'files {"acceptTypes":[],"multiple":false,"capture":false}',
    'bridge bell',
    'back',
  ]);
});

test('a page is refreshed where its user stands in it, but not over typed words', async () => {
  // Counts how often the page was served. The number is also the input's value, so the page tells
  // by which load it was made.
  let times = 0;
  const { page, events, open } = await startWithPages({
    '/page': (_request, response) => {
      response.writeHead(200, { 'content-type': 'text/html' });
      response.end(`<input value="${++times}"><button onclick="TavloApp.postMessage('heard')">ok</button>
        <div style="height: 3000px"></div>`);
    },
  });
  const frame = await open('/page');
  const run = (script: object) =>
    page.evaluate((one) => (window as unknown as { app: TestApp }).app.view.runScript(one as never), script);
  await frame.evaluate('scrollTo(0, 700)');
  await events();
  await run({ name: 'refresh' });
  await until(page, 'finished');
  expect([await frame.inputValue('input'), await frame.evaluate('scrollY')]).toEqual(['2', 700]);
  // A refresh that is held back gives no event to wait for. The click sent after it does: once
  // "heard" arrives, the refresh has had its turn. The typed words must still be there and `times`
  // must still be 2.
  await frame.fill('input', '月下');
  await run({ name: 'refresh' });
  await run({ name: 'click', selector: 'button' });
  await until(page, 'bridge');
  expect([await frame.inputValue('input'), times]).toEqual(['月下', 2]);
});

test('a page may take the place of another one, or be given up', async () => {
  // "/slow" never answers, so its load stays under way until it is stopped.
  const { page, events, open } = await startWithPages({
    '/first': 'first',
    '/next': 'next',
    '/slow': () => {},
  });
  const call = (script: string) => page.evaluate(`void window.app.view.${script}`);
  await open('/first');
  await events();
  await call(`load(new URL('https://www.tavlo.test/next'), { replace: true })`);
  await until(page, 'finished');
  // The wait begins before the load, as the request could otherwise be over before anyone listens.
  // For the same reason `stop()` is called only after the wait for the failure has been set up.
  const asked = page.waitForRequest(/\/slow$/);
  await call(`load(new URL('https://www.tavlo.test/slow'))`);
  await asked;
  await Promise.all([page.waitForEvent('requestfailed'), call('stop()')]);
  expect(await events()).toEqual(
    ['started', 'finished'].map((name) => `${name} https://www.tavlo.test/next`),
  );
  // "/next" took the place of "/first", and the stopped page left no step behind, so the position
  // is still that of the first page.
  expect(await page.evaluate('window.app.view.position')).toBe(0);
});

test('a script of the service cannot reach what the app keeps, nor run in the app', async () => {
  const evil = (_: unknown, response: ServerResponse) =>
    response.writeHead(200, { 'content-type': 'text/javascript' }).end('window.isTaken = true');
  const { page, open, host } = await startWithPages({ '/page': 'page', '/evil.js': evil });
  // These belong to the app's origin. The pages come from another port and hence another origin:
  // the page sees empty storage of its own, and a look into the parent ends in a `SecurityError`.
  await page.evaluate(`localStorage.token = 'secret'; indexedDB.open('tokens')`);
  const frame = await open('/page');
  const found = frame.evaluate(async () => {
    // Gives the name of the error instead of failing, so that a refusal can be compared like any
    // other result.
    const reach = (look: () => unknown) => {
      try {
        return look();
      } catch (error) {
        return (error as Error).name;
      }
    };
    return [
      localStorage.token,
      await indexedDB.databases(),
      reach(() => window.parent.localStorage.token),
      reach(() => window.parent.document),
    ];
  });
  expect(await found).toEqual([undefined, [], 'SecurityError', 'SecurityError']);

  // Even if the app ever showed another user's text as HTML, no script in it may run.
  const addresses = [
    '/client/relay/www.tavlo.test/evil.js',
    `http://localhost:${host.port + 1}/evil.js`,
    'data:text/javascript,window.isTaken=true',
  ];
  const outcomes = addresses.map((src) =>
    page.evaluate(
      (address) =>
        new Promise((resolve) => {
          const script = Object.assign(document.createElement('script'), { src: address });
          for (const outcome of ['load', 'error']) script.addEventListener(outcome, () => resolve(outcome));
          document.head.append(script);
        }),
      src,
    ),
  );
  expect(await Promise.all(outcomes)).toEqual(['error', 'error', 'error']);
  await page.evaluate(() => {
    // The address holds no picture, so the image fails and the browser would call the inline
    // handler. The wait gives that handler time to run, if it were allowed to.
    document.body.insertAdjacentHTML('beforeend', '<img src="data:," onerror="window.isTaken = true">');
    return new Promise((resolve) => setTimeout(resolve, 100));
  });
  expect(await page.evaluate('window.isTaken')).toBe(undefined);
});

test('another website, or another program here, cannot sign the pages in to an account of its own', async () => {
  // Collects the codes that really reach the service. A status of 403 tells only what the browser
  // got; this list shows that nothing was passed on before the refusal.
  const codes: string[] = [];
  const { page, open, host } = await startWithPages({
    '/app/session': (request, response) => {
      codes.push(request.url!.split('=')[1]!);
      response.setHeader('content-type', 'text/html').end('signed in');
    },
  });
  const signIn = `http://localhost:${host.port + 1}/app/session?code=evil`;
  const viaHost = `http://localhost:${host.port + 1}/client/web/open?url=https://www.tavlo.test/app/session?code=evil`;
  // Ways for a site to make the browser send the request: moving there, with and without a
  // referer, in a frame, as a picture, ahead of time, and over a socket. The socket attempt gives
  // no response to wait for, so a picture beside it does; whether the socket got through shows in
  // `codes`.
  const lures: Readonly<Record<string, string>> = {
    '/link': `<script>location = '${signIn}'</script>`,
    '/opened': `<script>location = '${viaHost}'</script>`,
    '/hidden': `<meta name="referrer" content="no-referrer"><script>location = '${signIn}'</script>`,
    '/frame': `<iframe src="${signIn}"></iframe>`,
    '/picture': `<img src="${signIn}">`,
    '/ahead': `<script type="speculationrules">{ "prefetch": [{ "urls": ["${signIn}"] }] }</script>`,
    '/socket': `<script>new WebSocket('${signIn.replace('http', 'ws')}')</script><img src="${signIn}">`,
  };
  const site = http.createServer((request, response) => {
    const lure = lures[request.url!];
    if (lure) response.setHeader('content-type', 'text/html').end(lure);
    else response.writeHead(302, { location: signIn }).end();
  });
  site.listen(0);
  await once(site, 'listening');
  onTestFinished(() => void site.close());
  const { port } = site.address() as AddressInfo;
  const context = page.context();
  // Listens before `lead` runs, since the answer may come while the page is still loading. The
  // beginning of the address is all that counts, so the request by way of "/client/web/open" is
  // found too.
  const statusAfter = async (lead: () => unknown) => {
    const reply = context.waitForEvent('response', (one) => one.url().startsWith(signIn.split('/app')[0]!));
    await lead();
    return (await reply).status();
  };
  for (const name of ['127.0.0.1', 'localhost']) {
    for (const path of Object.keys(lures)) {
      const lured = await context.newPage();
      // The lure may lead the page away before it has loaded, which makes `goto` fail. Only the
      // status of the answer matters here.
      const status = await statusAfter(() => lured.goto(`http://${name}:${port}${path}`).catch(() => {}));
      expect(status, name + path).toBe(403);
    }
  }
  // The user follows a link out of the app, and the site there sends the browser back.
  const link = `window.open('http://127.0.0.1:${port}/back') && undefined`;
  // This visit begins in the app itself, yet the redirect comes from a foreign site. Having
  // started in the app must not be enough.
  expect(await statusAfter(() => page.evaluate(link))).toBe(403);
  await open('/app/session?code=own');
  expect(codes).toEqual(['own']);
});

test('a script inside a picture does not run beside the app', async () => {
  // Opened in a frame, an SVG picture is a document of its own and would run its scripts, unlike
  // in an `img` element.
  const picture = '<svg xmlns="http://www.w3.org/2000/svg"><script>parent.isTaken = true</script></svg>';
  const { page, open } = await startWithPages({
    '/picture': (_, response) => response.writeHead(200, { 'content-type': 'image/svg+xml' }).end(picture),
  });
  await open('/picture');
  expect(await page.evaluate('window.isTaken')).toBe(undefined);
});

test.each(browsers)('in %s failures are told apart, and the history stays usable', async (_, browser) => {
  // "/empty" has neither type nor body, and its status still has to reach the app: `documentKind`
  // counts such a reply as a page, so the host's script is put into it. "/lost" gives no reply at
  // all.
  const pages: Pages = {
    '/first': 'first',
    '/busy': (_, response) => response.writeHead(503, { 'content-type': 'text/html' }).end('busy'),
    '/picture': (_, response) => response.writeHead(200, { 'content-type': 'image/svg+xml' }).end('<svg/>'),
    '/lost': (request) => request.socket.destroy(),
    '/empty': (_, response) => response.writeHead(500).end(),
  };
  const { page, events, load, open } = await startWithPages(pages, browser);
  const own = 'https://www.tavlo.test';
  // Sends the function to the browser as source text, so it may use nothing but its argument.
  const view = <T>(use: (one: WebView) => T) => page.evaluate(`(${use})(window.app.view)`) as Promise<T>;
  await open('/first');
  expect(await view((one) => one.position)).toBe(0);
  await open('/busy');
  await open('/picture');
  expect(await events()).toEqual([`started ${own}/picture`, `finished ${own}/picture`]);
  await open('/empty');
  expect(await events()).toEqual([
    `started ${own}/empty`,
    `failed ${own}/empty 500`,
    `finished ${own}/empty`,
  ]);
  await view((one) => one.goBack());
  await until(page, 'finished');
  await events();
  // Failing twice in a row must report "lost" each time and no "started". Going back afterwards
  // shows the picture, "/busy" and "/first", once each, so the two failures take up a single step
  // of the history.
  for (const _ of ['lost', 'still lost']) {
    await load(`${own}/lost`);
    await until(page, 'lost');
    expect(await events()).toEqual(['lost']);
  }
  const seen: string[] = [];
  while (await view((one) => one.position > 0)) {
    await view((one) => one.goBack());
    await until(page, 'finished');
    seen.push(...(await events()));
  }
  // A page from the browser's cache may start before "leaving" arrives from the one before.
  expect(seen.filter((event) => !event.startsWith('leaving'))).toEqual([
    ...[`started ${own}/picture`, `finished ${own}/picture`],
    ...[`started ${own}/busy`, `failed ${own}/busy 503`, `finished ${own}/busy`],
    ...[`started ${own}/first`, `finished ${own}/first`],
  ]);
});

test('a form is sent once, also when the service breaks off without an answer', async () => {
  const sent: string[] = [];
  const { page, events, open } = await startWithPages({
    '/form': `<form action="/pay" method="post"><button>pay</button></form>`,
    '/pay': (request) => {
      sent.push(request.method!);
      request.socket.destroy();
    },
    '/half': (request, response) => {
      // Promises 100 bytes, sends only the head and then hangs up. The service has seen the form
      // by then, so it must not get it again although the reply can't be completed.
      sent.push(request.method!);
      response.writeHead(200, { 'content-type': 'text/html', 'content-length': 100 }).flushHeaders();
      setTimeout(() => request.socket.destroy(), 50);
    },
  });
  // The ends differ: a form in the page is reported to the app as a lost connection, while a
  // script of the page gets a 502. In both cases the service has to see a single POST.
  for (const way of ['form', 'script']) {
    const frame = await open('/form');
    await events();
    if (way === 'form') {
      await frame.click('button');
      await until(page, 'lost');
      expect(await events()).toEqual(['leaving undefined', 'lost']);
    } else {
      const reply = frame.evaluate(() => fetch('/pay', { method: 'POST' }).then(({ status }) => status));
      expect(await reply).toBe(502);
    }
    expect(sent.splice(0), way).toEqual(['POST']);
  }
  const frame = await open('/form');
  await frame.evaluate(() =>
    fetch('/half', { method: 'POST' })
      .then((reply) => reply.text())
      .catch(() => {}),
  );
  expect(sent.splice(0)).toEqual(['POST']);
});

test('a form that the browser sends again by itself is done once, and shows its reply', async () => {
  const sent: string[] = [];
  const { page, events, open, lost } = await startWithPages(
    {
      '/form': `<form action="/pay" method="post"><input name="sum" value="9"><button>pay</button></form>
        <form action="/pay" method="post" enctype="multipart/form-data" id="file"><input name="sum"></form>`,
      '/pay': async (request, response) => {
        // Each form that arrives raises the number in the reply. Sent on twice, a form would make
        // the page show a number that is one too high.
        sent.push(await text(request));
        response.setHeader('content-type', 'text/html').end(`paid ${sent.length}`);
      },
    },
    { isBehindGateway: true },
  );
  const upload = `fetch('/pay', { method: 'POST', body: new FormData(file) }).then((reply) => reply.text())`;
  // The second round sends the same contents again. That is a new payment and not a repeat, so the
  // replies go on: 1 and 2 in the first round, 3 and 4 in the second.
  for (const times of [1, 2]) {
    const frame = await open('/form');
    await events();
    lost.push('/pay');
    await frame.click('button');
    await until(page, 'finished');
    expect(await frame.innerText('body')).toBe(`paid ${2 * times - 1}`);
    const next = await open('/form');
    lost.push('/pay');
    expect(await next.evaluate(upload)).toBe(`paid ${2 * times}`);
  }
  // `lost` is empty again, so the gateway has used each of the four entries, and each form still
  // reached the service once.
  expect([lost, sent.length]).toEqual([[], 4]);
});

test.each([408, 421])('a form that the service refuses with %i is sent once', async (status) => {
  const sent: string[] = [];
  const { page, open } = await startWithPages({
    '/form': `<form action="/pay" method="post"><button>pay</button></form>`,
    '/pay': (request, response) => {
      sent.push(request.method!);
      response.writeHead(status, { 'content-type': 'text/html' }).end('later');
    },
  });
  const frame = await open('/form');
  await frame.click('button');
  // The refusal must still reach the app as a failure. `statusFor` gives the browser a 400
  // instead, after which it doesn't repeat the form.
  await until(page, 'failed');
  expect(sent).toEqual(['POST']);
});

test.each(browsers)(
  'in %s several steps back show the page there, also when it has never gone',
  async (_, browser) => {
    const first = '<a id="part" href="#a">first</a>';
    const { page, events, open } = await startWithPages({ '/first': first, '/next': 'next' }, browser);
    const seen: string[] = [];
    // The earlier events are moved to `seen` first, so that `until` waits for the "finished" of
    // this step. A step within the same document loads nothing, but has to be reported all the
    // same.
    const goBack = async (steps: number) => {
      seen.push(...(await events()));
      await page.evaluate(`void window.app.view.goBack(${steps})`);
      await until(page, 'finished');
      const position = await page.evaluate('window.app.view.position');
      seen.push(...(await events()));
      return [position, seen.findLast((event) => event.startsWith('finished'))];
    };
    const moveOn = async (frame: Frame) => {
      // After a tap the app may add a spare entry to the browser's history.
      await frame.click('html');
      // Adds two steps within the page, "#a" and "#b". From "/first" at 0 they stand at 1 and 2,
      // so two steps back lead to 0. The second time "/next" follows at 3, and two steps back lead
      // to 1, which is "#a".
      await frame.evaluate(`part.click(); history.pushState(0, '', '#b')`);
      await frame.click('html');
    };
    await moveOn(await open('/first'));
    expect(await goBack(2)).toEqual([0, 'finished https://www.tavlo.test/first']);
    await moveOn(page.frames()[1]!);
    seen.push(...(await events()));
    await open('/next');
    expect(await goBack(2)).toEqual([1, 'finished https://www.tavlo.test/first#a']);
    expect(seen).not.toContain('lost');
  },
);

test.each(browsers)(
  'in %s the way back holds after steps that are older than the page',
  async (_, browser) => {
    const { page, events, open } = await startWithPages({ '/first': 'first', '/next': 'next' }, browser);
    await page.click('html');
    // After each tap the app may add a spare entry to the browser's history.
    await page.evaluate('document.body.click(); document.body.click()');
    // The browser's history outlives the reload, but the app's scripts start anew and find entries
    // that they didn't add in this run.
    await page.reload();
    await page.waitForFunction('window.app');
    const frame = await open('/first');
    if (!browser.userAgent) {
      // The promise is kept on the window because it has to be listening before the history moves,
      // while the wait for it comes after. The timer lets the other listeners of the message
      // finish first.
      await frame.evaluate(() => {
        const heard = new Promise((done) =>
          addEventListener('message', () => setTimeout(done), { once: true }),
        );
        Object.assign(window, { heard });
      });
      await page.evaluate('history.go(-2)');
      await frame.evaluate('window.heard');
    }
    await open('/next');
    await events();
    await page.evaluate('void window.app.view.goBack()');
    await until(page, 'finished https://www.tavlo.test/first');
    expect(await page.evaluate('window.app.view.position')).toBe(0);
  },
);

test('the way back holds in Firefox, which at times counts a new page as the first of its frame', async () => {
  const { page, open } = await startWithPages({ '/a': 'a', '/b': 'b', '/c': 'c' });
  const positionOf = async (path: string) => {
    await open(path);
    return page.evaluate(() => (window as unknown as { app: TestApp }).app.view.position);
  };
  expect([await positionOf('/a'), await positionOf('/b')]).toEqual([0, 1]);
  // Affects only documents that load from here on. The app's page stays as it is, while each new
  // page in the frame believes itself to be the first entry.
  await page.context().addInitScript(() => {
    Object.defineProperty(NavigationHistoryEntry.prototype, 'index', { value: 0 });
  });
  // Opened again, a page takes its own place.
  expect([await positionOf('/b'), await positionOf('/c')]).toEqual([1, 2]);
});

test('a press of back in a covered page is told, unless it went back in the app too', async () => {
  const { page, events, open } = await startWithPages({ '/first': 'first', '/next': 'next' });
  // One step leaves only the page, and the app must hear of it. Two steps at once pass the app's
  // spare entry as well, so the app itself went back and the page must not report a press.
  for (const [steps, told] of [
    [1, ['back']],
    [2, []],
  ] as const) {
    await open('/first');
    // `inert` keeps clicks from the app's page, so it is lifted for the tap and set again once
    // "/next" is open, as if something covered that page.
    await page.evaluate('document.body.inert = false');
    await page.click('body', { position: { x: 1, y: 1 } });
    await open('/next');
    await page.evaluate('document.body.inert = true');
    // The tap has left a spare entry of the app on top of the page's.
    if (steps === 1) await page.evaluate('history.back()');
    // Nobody presses again as soon as a script.
    await page.waitForTimeout(150);
    await events();
    await page.evaluate(`history.go(-${steps})`);
    await until(page, 'finished https://www.tavlo.test/first');
    expect((await events()).filter((event) => event === 'back')).toEqual(told);
  }
});

test('a page that comes after another one was asked for does not pass for that one', async () => {
  const { page, events, load } = await startWithPages({ '/first': 'first', '/next': 'next' });
  await page.evaluate(() => {
    const { app } = window as unknown as { app: TestApp };
    // The app loads the next page just before it hears that the first one has started.
    app.beforeMessage = () => {
      // Cleared before the load, so that it happens once. Otherwise each message from the new page
      // would start another load.
      app.beforeMessage = undefined;
      app.view.load(new URL('https://www.tavlo.test/next'));
    };
  });
  await load('https://www.tavlo.test/first');
  await until(page, 'finished https://www.tavlo.test/next');
  expect((await events()).filter((event) => event.startsWith('started'))).toEqual([
    'started https://www.tavlo.test/next',
  ]);
});

test('pages open also after the phone has set its clock back', async () => {
  const { page, events, open } = await startWithPages({ '/first': 'first', '/next': 'next' });
  await open('/first');
  // Documents from then on begin by the corrected clock; the app's own goes on as it began.
  await page.context().addInitScript(() => {
    const { timeOrigin } = performance;
    // Moves the beginning of each framed document three seconds back, so that it seems older than
    // the request for it. The app's window is its own parent and keeps the true time.
    if (window !== window.parent)
      Object.defineProperty(performance, 'timeOrigin', { value: timeOrigin - 3000 });
  });
  await open('/next');
  expect(await events()).toEqual(
    ['started', 'finished'].map((name) => `${name} https://www.tavlo.test/next`),
  );
});
