import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type Browser, type BrowserContext, chromium, type Locator, type Page } from 'playwright';
import { onTestFinished } from 'vitest';
import { startHost } from '../host/start-host.ts';
import { findChromium, findWholeChromium } from '../scripts/chromium.mjs';
import { demoAccount } from '../service/accounts/samples.ts';
import { serviceAddress } from '../service/core/address.ts';
import type { AppRelease } from '../service/core/area.ts';
import type { Fault } from '../service/core/faults.ts';
import { createService } from '../service/main.ts';
import { clientFolder, phoneScript } from './build-once.ts';
import { missingFeatures, takeAway } from './oldest-browser.ts';
import type * as phoneCode from './signed-in-phone.ts';

interface TavloOptions {
  /** The time of day for service and phone; sample data lie around it. */
  readonly now?: string;
  readonly switches?: Readonly<Record<string, unknown>>;
  readonly faults?: Fault[];
  readonly release?: AppRelease;
  /** The built app; another folder for roads that change it. */
  readonly client?: string;
}

interface PhoneOptions {
  /** 'new' stops before the agreement, 'login' at the sign-in page; 'demo' is signed in, 'known' was so before. */
  readonly as?: 'new' | 'login' | 'guest' | 'demo' | 'known';
  readonly account?: string;
  readonly path?: string;
  /** Where it reaches the app, when that isn't the host itself. */
  readonly address?: string;
  readonly width?: number;
  /** It is a computer: without touch, but with a mouse. */
  readonly hasMouse?: boolean;
  /** A folder for what the phone keeps: the app can be closed and opened again. */
  readonly folder?: string;
  /** Its browser looks through each page for forms to fill in, as those of phones do. */
  readonly fillsForms?: boolean;
  /** As which browser it names itself. */
  readonly userAgent?: string;
  /** A video file that its camera shows. */
  readonly film?: string;
  /** The browser's private folder "DCIM" is what the user grants; without it photos come from the system's picker. */
  readonly hasPhotoLibrary?: boolean;
  /** Its browser lacks every function that any of the supported browsers lacks. */
  readonly isOldest?: boolean;
}

let browser: Promise<Browser> | undefined;

/** One for all files that run in this process, which ends it. */
function sharedBrowser(): Promise<Browser> {
  browser ??= chromium.launch({ executablePath: findChromium() }).then((started) => {
    started.on('disconnected', () => {
      browser = undefined;
    });
    return started;
  });
  return browser;
}

/** Host and local service on free ports, with data of their own; gone after the test. */
export async function startTavlo(options: TavloOptions = {}) {
  const dataFolder = mkdtempSync(join(tmpdir(), 'tavlo-'));
  const messages: string[] = [];
  const started = Date.now();
  const begin = options.now ? Date.parse(options.now) : started;
  const service = createService({
    dataFolder,
    now: () => new Date(begin + Date.now() - started),
    // Most roads begin at the sign-in page, and pick photos without being asked where from or whether they are new;
    // those that are about it turn these on.
    switches: { guest_browse: false, video_entry: false, similar_pictures: false, ...options.switches },
    faults: options.faults,
    release: options.release,
    log: (line) => messages.push(line),
  });
  const host = await startHost({
    port: 0,
    clientFolder: options.client ?? clientFolder,
    service,
    testRun: true,
  });
  onTestFinished(async () => {
    await host.close();
    rmSync(dataFolder, { recursive: true, force: true });
  });

  /** A phone of its own: nothing is shared with another one but the service. */
  const openApp = async (phone: PhoneOptions = {}): Promise<Page> => {
    const look = {
      viewport: { width: phone.width ?? 412, height: 860 },
      hasTouch: !phone.hasMouse,
      isMobile: !phone.hasMouse,
      deviceScaleFactor: 2,
      locale: 'zh-CN',
      timezoneId: 'Asia/Shanghai',
      permissions: ['clipboard-read', 'clipboard-write'],
      userAgent: phone.userAgent,
    };
    const ofItsOwn = phone.film || phone.fillsForms ? '' : phone.folder;
    const context =
      ofItsOwn === undefined
        ? await (await sharedBrowser()).newContext(look)
        : await chromium.launchPersistentContext(ofItsOwn, {
            ...look,
            executablePath: phone.fillsForms ? findWholeChromium() : findChromium(),
            args: phone.film ? cameraThatPlays(phone.film) : [],
          });
    if (phone.film) await context.grantPermissions([...look.permissions, 'camera']);
    onTestFinished(() => context.close());
    // Long enough for a busy machine.
    context.setDefaultTimeout(30_000);
    if (options.now) await context.addInitScript(setClock, begin - started);
    await context.addInitScript(setPhotoLibrary, phone.hasPhotoLibrary === true);
    if (phone.isOldest) await context.addInitScript(takeAway, missingFeatures());
    const page = await context.newPage();
    failOnErrors(context, page);
    // Every tap waits until the shield has gone: Playwright would scroll the page to get past it.
    await page.addLocatorHandler(shieldOf(page), async () => {});
    const start = (phone.address ?? host.address) + (phone.path ?? '');
    if ((phone.as ?? 'demo') === 'demo') await startSignedIn(page, start, phone.account);
    else await page.goto(start);
    await enter(page, phone);
    return page;
  };
  return { host, service, faults: service.faults, messages, openApp, dataFolder };
}

const cameraThatPlays = (film: string) => [
  '--use-fake-device-for-media-stream',
  '--use-fake-ui-for-media-stream',
  `--use-file-for-fake-video-capture=${film}`,
];

/** Moves `Date` alone. `performance.now()` stays: the app compares its loads by it. */
function setClock(offset: number): void {
  const { now } = Date;
  Date.now = () => now() + offset;
  window.Date = new Proxy(Date, {
    construct: (real, values, target) =>
      Reflect.construct(real, values.length ? values : [real.now()], target),
  });
}

function setPhotoLibrary(isThere: boolean): void {
  const choose = async () =>
    (await navigator.storage.getDirectory()).getDirectoryHandle('DCIM', { create: true });
  Object.assign(window, { showDirectoryPicker: isThere ? choose : undefined });
}

/** Starts as after an earlier sign-in. The helper page that signs in leaves no entry in the history. */
async function startSignedIn(page: Page, start: string, account: string = demoAccount.account) {
  await page.goto(new URL('closed.html', start).href);
  await page.evaluate(readFileSync(phoneScript, 'utf8'));
  const given = { service: serviceAddress, account, password: demoAccount.password, start };
  await page.evaluate(async ({ service, account, password, start }) => {
    const { phone } = window as unknown as { phone: typeof phoneCode };
    await phone.signInForNextStart(service, account, password);
    // Not at once: leaving the page before `evaluate` returns would make it fail.
    setTimeout(() => location.replace(start));
  }, given);
}

async function enter(page: Page, { as = 'demo' }: PhoneOptions): Promise<void> {
  if (as === 'new') return;
  // Attached, not visible: a link may have opened a page over it.
  if (as === 'known' || as === 'demo') return page.getByTestId('main-shell').waitFor({ state: 'attached' });
  await page.getByTestId('firstrun-accept').click();
  if (as === 'login') await page.getByTestId('login-page').waitFor();
}

/** What is seen of that name: the pages below the front one stay in the document. */
export const seen = (page: Page, id: string | RegExp): Locator =>
  page.getByTestId(id).filter({ visible: true });

/** What a finger can reach. The page beneath may have a view of the same name, seen until the upper one has come. */
export const inFront = (page: Page, id: string): Locator =>
  page.getByTestId(id).and(page.locator(':not([inert] *, [data-below] *)')).filter({ visible: true }).first();

/** Through the sign-in page, as a person does it. */
export async function signIn(page: Page, account: string = demoAccount.account): Promise<void> {
  await page.getByTestId('login-account').fill(account);
  await page.getByTestId('login-password').fill(demoAccount.password);
  await page.getByTestId('login-submit').click();
  const agree = page.getByTestId('login-agree-continue');
  // The service may ask some for something before the app begins.
  const isIn = page.getByTestId(/^(main-shell|consent-update-page|profile-setup-page)$/);
  await agree.or(isIn).first().waitFor();
  if (await agree.isVisible()) await agree.click();
  await isIn.first().waitFor();
}

/** Through the sign-in page that opens over a guest's screen. */
export async function signInAsGuest(page: Page, account: string = demoAccount.account): Promise<void> {
  await page.getByTestId('guest-login-go').click();
  await page.getByTestId('login-account').fill(account);
  await page.getByTestId('login-password').fill(demoAccount.password);
  await page.getByTestId('login-agree').click();
  await page.getByTestId('login-submit').click();
}

/** For a moment after each change of the screen this layer catches taps, so that a double tap doesn't hit what is new. */
const shieldOf = (page: Page): Locator => page.locator('[class*="_shield_"]').first();

/** A finger that goes down over the middle of the screen, once what was there before has gone. */
export async function pullDown(page: Page, distance: number): Promise<void> {
  await page.locator('[data-below="leaving"]').first().waitFor({ state: 'detached' });
  await shieldOf(page).waitFor({ state: 'detached' });
  const client = await page.context().newCDPSession(page);
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    client.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 200, y }] });
  await touch('touchStart', 200);
  for (let way = 20; way <= distance; way += 20) await touch('touchMove', 200 + way);
  await touch('touchEnd');
}

/** Goes to another app and comes back: the app then asks for what is new, which it otherwise does now and then. */
export const leaveAndReturn = (page: Page) =>
  page.evaluate(() => {
    for (const value of ['hidden', 'visible']) {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }
  });

/** An uncaught error in the app fails the road that met it. */
function failOnErrors(context: BrowserContext, page: Page): void {
  const errors: Error[] = [];
  page.on('pageerror', (error) => errors.push(error));
  context.on('close', () => {
    if (errors[0]) throw errors[0];
  });
}
