/*
 * Follows users through the app's screens and checks where they end up: after back, a link, a
 * reload, a sign-in or a refusal to sign in. Each test starts its own service, opens a page and
 * wraps it with phone, which finds controls by key and takes Escape for the back button. Many
 * checks tap or click with trial, which waits until a control can be reached but does not press
 * it. Steps build on the screens opened before them, so their order matters.
 */
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { demoAccount } from '../service/accounts/samples.ts';
import { signIn, signInAsGuest, startTavlo } from './tavlo.ts';

/** Finds the controls of a page by their keys, and presses the phone's back button. */
const phone = (page: Page) => ({
  on: (id: string) => page.getByTestId(id),
  title: (text: string) => page.getByTestId('feature-title').getByText(text, { exact: true }),
  back: () => page.keyboard.press('Escape'),
});

test('a user follows a link, moves through tools, drawer and tabs, and comes back', async () => {
  const { openApp } = await startTavlo();
  const link = `https://www.tavlo.test/plan/${'Ab3_'.repeat(10)}`;
  const page = await openApp({ path: `?link=${link}` });
  const { on, title, back } = phone(page);
  await title('拍摄策划单').waitFor();
  await back();

  await on('tab-miniApps').click();
  await on('more-tile-bookings_tasks').click();
  const list = on('tk-page');
  // The last matching order is taken so that the list has to scroll; the position noted next is
  // then worth comparing after the return.
  const order = list.getByText('修图', { exact: true }).last();
  await order.scrollIntoViewIfNeeded();
  const place = await list.evaluate((element) => element.scrollTop);
  await order.click();
  await on('bk-order').waitFor();
  await back();
  await title('我的任务').waitFor();
  expect(await list.evaluate((element) => element.scrollTop)).toBe(place);

  await on('feature-back').click();
  await on('top-menu').click();
  // With the drawer open, back closes just the drawer, and the menu button can be used again at
  // once.
  await back();
  await on('top-menu').click();
  await on('drawer-help').click();
  await on('top-back').waitFor();
  await back();
  await on('more-edit').waitFor();
  // From here each back goes one level down: from the tools to the home list, and from there to
  // the notice that another back will leave the app.
  await back();
  await on('home-list').waitFor();
  await back();
  await page.getByText('再按一次退出 Tavlo').waitFor();
});

test.each([
  ['a new browser', false],
  ['an old one', true],
])(
  'in %s its Back closes what is open, then the app for good; Escape closes one thing',
  async (_, isOldest) => {
    const { openApp } = await startTavlo();
    const page = await openApp({ as: 'login', isOldest });
    const { on } = phone(page);
    await signIn(page);
    await on('tab-miniApps').tap();
    await on('more-tile-bookings').tap();
    await on('bk-intro-ok').tap();
    await on('bk-menu').tap();
    await on('bk-nav-home').waitFor();
    await page.keyboard.press('Escape');
    await on('bk-nav-home').waitFor({ state: 'hidden' });
    // The menu is closed but the page below it is still there and can be reached: Escape has
    // closed one thing, not two.
    await on('bk-menu').tap({ trial: true });
    // Playwright's own way waits for a page that loads.
    const back = () => page.evaluate('history.back()');
    // One step back leaves the bookings for the tools, the next leads to the home list. The third
    // only brings the notice, and the fourth leaves the app.
    await back();
    await on('more-edit').tap({ trial: true });
    await back();
    await on('home-list').tap({ trial: true });
    await back();
    await page.getByText('再按一次退出 Tavlo').waitFor();
    await back();
    await page.getByText('Tavlo 已退出。').waitFor();
    // Going back once more has to reach the blank page from before the app; an entry that the app
    // had left in the history would show up here instead.
    await page.goBack();
    expect(page.url()).toBe('about:blank');
  },
);

test('each page that opens after another was left is what a finger reaches', async () => {
  const { openApp } = await startTavlo();
  const { on, back } = phone(await openApp({ fillsForms: true }));
  for (const id of ['top-menu', 'drawer-settings', 'settings-tab-account']) await on(id).tap();
  // The phone page comes twice, with another page in between, because a page that was left before
  // could still lie over the one opened later.
  for (const [row, opened] of [
    ['set-phone', 'contact-page-phone'],
    ['set-email', 'contact-page-email'],
    ['set-phone', 'contact-page-phone'],
  ] as const) {
    await on(row).tap();
    // The trial tap fails if anything else covers the field, which a mere check for visibility
    // would not notice.
    await on(opened).getByTestId('contact-password').tap({ trial: true });
    await on(row).waitFor({ state: 'hidden' });
    await back();
    // Waits until the page is really gone, so that the next round cannot find the old one under
    // the same key.
    await on(opened).waitFor({ state: 'detached' });
  }
});

test('a link waits for sign-in and agreements, outlives a reload, and opens once', async () => {
  const { openApp } = await startTavlo();
  const link = `https://www.tavlo.test/plan/${'Ab3_'.repeat(10)}`;
  const page = await openApp({ as: 'login', path: `?link=${link}` });
  const { on, title } = phone(page);
  // The link has to survive this reload, although nobody is signed in yet.
  await page.reload();
  await signIn(page, '13800138002');
  await on('consent-agree').click();
  await on('consent-accept').click();
  await title('拍摄策划单').waitFor();
  // After the second reload the home list appears and not the plan, so the link was used up when
  // it opened.
  await page.reload();
  await on('home-list').waitFor();
});

test('each screen takes the focus and says its title, and back returns to the control that was used', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const { on, back } = phone(page);
  // A key can be present on a hidden screen as well, so only the visible control is pressed. The
  // Enter key leaves the focus where a keyboard user would have it.
  const press = (id: string) => on(id).filter({ visible: true }).press('Enter');
  // Waits for an element that is both this control and the focused one; focus on a neighbour does
  // not count.
  const hasFocus = (control: Locator) => control.and(page.locator(':focus')).waitFor();
  const saysTitle = (name: string) => hasFocus(page.getByRole('region', { name, exact: true }));
  await press('tab-miniApps');
  await saysTitle('更多');
  await press('more-tile-bookings');
  await press('bk-intro-ok');
  await press('bk-menu');
  await press('bk-nav-home');
  await saysTitle('漫展');
  const event = page.getByRole('button', { name: '钱江同人嘉年华' });
  await event.press('Enter');
  await saysTitle('钱江同人嘉年华');
  await back();
  await hasFocus(event);
  await back();
  // The events page was opened from an entry of the menu, but that menu is closed by now, so the
  // focus returns to the button that opened it.
  await hasFocus(on('bk-menu'));
  await back();
  await hasFocus(on('more-tile-bookings'));
});

test('a guest is asked to sign in, and lands where the tap was to lead', async () => {
  const { openApp } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest' });
  const { on } = phone(page);
  await on('tab-following').click();
  await page.getByText('登录后可以看到关注的人的新作品').waitFor();
  await on('guest-login-later').click();
  await on('tab-miniApps').click();
  const prompt = page.getByRole('dialog', { name: '登录后可以使用排单表、例图队列等工具' });
  await prompt.waitFor();
  // The sign-in starts from the prompt that the tab has raised. Afterwards the tools are open
  // without another tap on the tab, and pinning one works.
  await signInAsGuest(page);
  await on('more-edit').click();
  await on('more-pin-publish').click();
  await on('more-done').click();
  await on('more-tile-publish').getByText('置顶').waitFor();
});

test('a guest who would rather not sign in is where they were', async () => {
  const { openApp } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest', width: 360 });
  const { on } = phone(page);
  // Turns the sign-in down and checks three things: the sheet is gone, the given place is shown,
  // and no message about signing in was left behind.
  const decline = async (place: string) => {
    await on('guest-login-later').tap();
    await page.getByTestId('guest-login-sheet').waitFor({ state: 'detached' });
    await on(place).waitFor();
    expect(await page.getByText('请先登录').count()).toBe(0);
  };
  await on('home-banner-bookings').tap();
  await decline('home-list');
  await on('top-scan').tap();
  await on('scan-sheet-card').tap();
  await decline('home-list');
  await on('top-menu').tap();
  await on('drawer-more').tap();
  await on('more-tile-availability').tap();
  await decline('miniapps-list');
  await on('more-tile-shooting_tools').tap();
  await on('cal-switch-alerts').tap();
  // Here the question came from a switch inside a page, so the user stays on that page rather than
  // going back to the list of tools.
  await decline('cal-view');
  await on('mtab-palette').tap();
  await on('st-works').tap();
  await decline('st-works');
  await on('feature-back').tap();
  // Settings are a web page here, and the service sends guests on to the sign-in.
  await on('top-menu').tap();
  await on('drawer-settings').tap();
  await decline('miniapps-list');
  // The same tile that was declined above now leads to its page, because this time the guest signs
  // in.
  await on('more-tile-availability').tap();
  await signInAsGuest(page);
  await on('av-auto').waitFor();
});

test('a session that was ended elsewhere says so, and the next one goes on', async () => {
  const { openApp, host } = await startTavlo();
  const page = await openApp();
  const { on } = phone(page);
  const call = async (path: string, body: object, token = '') => {
    const headers = { 'content-type': 'application/json', authorization: token && `Bearer ${token}` };
    const reply = await fetch(new URL(`relay/www.tavlo.test${path}`, host.address), {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
    });
    return reply.json();
  };
  const { account: email, password } = demoAccount;
  // A second sign-in to the same account yields its own token, and signing out the others with
  // that token ends the session of the page.
  const { access_token } = await call('/api/app/v1/auth/login', { email, password, device_type: 'phone' });
  await call('/api/user/devices/sign-out-others', {}, access_token);
  // The tab bar may be gone already, if a late request of the start page was refused first.
  await on('tab-miniApps').evaluateAll(([tab]) => (tab as HTMLElement | undefined)?.click());
  await page.getByText('这台设备的登录已在其他设备上退出，请重新登录。').waitFor();
  await on('session-notice-ok').click();
  // The new session has to be usable: the tools must open after it.
  await signIn(page);
  await on('tab-miniApps').click();
  await on('more-edit').waitFor();
});

test('the second tap of a double tap does not hit what the first one has opened', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const { on } = phone(page);
  const finger = await page.context().newCDPSession(page);
  // Both taps are sent at one go: a slow machine must not turn them into two single taps.
  const tapTwice = async (id: string) => {
    // The trial click waits until the control is in view and at rest, so the position measured
    // next is still right when the taps arrive.
    await on(id).click({ trial: true });
    const { x, y, width, height } = (await on(id).boundingBox())!;
    const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
    const down = () => finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints });
    const up = () => finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await down();
    // The three calls are made in this order without waiting for replies in between, so the second
    // tap follows the first as closely as possible.
    await Promise.all([up(), down(), up()]);
  };
  await tapTwice('tab-miniApps');
  await on('more-edit').waitFor();
  await on('more-tile-bookings_tasks').click();
  await on('bk-more').click();
  await on('bk-more-money').click();
  // Two pages are open above the tools. If the second tap counted too, it would close the tasks as
  // well, and the wait for them would fail.
  await tapTwice('feature-back');
  await on('tk-page').waitFor();
  await on('feature-back').click();
  await tapTwice('top-menu');
  await on('drawer-settings').click();
  await tapTwice('settings-tab-profile');
  await on('set-nickname').click();
  await on('edit-nickname').waitFor();
});

test('who is asked for something first finds the screen they wanted behind it', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp({ as: 'login' });
  await signIn(page, '13800138002');
  const { on, title, back } = phone(page);
  await on('consent-update-page').waitFor();
  // The question can be left for now; it comes back as soon as a tool needs the answer.
  await back();
  await on('tab-miniApps').click();
  await on('more-tile-bookings_tasks').click();
  await on('gate-go').click();
  await on('consent-agree').click();
  await on('consent-accept').click();
  // Agreeing leads on to the tasks that were tapped before the question came up, not to the home
  // list.
  await title('我的任务').waitFor();
  await on('tk-empty').waitFor();
});

test('a link that closes what is shown asks first for each form with unsaved words, from the top one down', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  // The script only runs in documents loaded after this call, hence the reload below.
  await page.addInitScript(() => {
    const setConsumer = (take: (launch: object) => void) => {
      // The consumer first gets a launch without an address, as in a plain start. It is then kept
      // under window.launch, so that the test can hand it links later.
      take({});
      Object.assign(window, { launch: (targetURL: string) => take({ targetURL }) });
    };
    // Defining the property also replaces a getter of the browser's own, which a plain assignment
    // would not.
    Object.defineProperty(window, 'launchQueue', { value: { setConsumer } });
  });
  await page.reload();
  const { on } = phone(page);
  const follow = (path: string) =>
    page.evaluate(
      (link) => (window as unknown as { launch: (link: string) => void }).launch(link),
      `${page.url()}?link=https://www.tavlo.test/${path}`,
    );
  await on('tab-miniApps').click();
  await on('more-tile-bookings_tasks').click();
  await on('bk-fab').click();
  await on('bk-fab-todo').click();
  await on('bk-todo-title').fill('买胶带');
  // The card opens above the to-do form and closes nothing, so no question comes up. Now two forms
  // with unsaved words lie on top of each other.
  await follow('u/changfeng');
  await on('card-report').click();
  await on('report-description').fill('这张卡片不是本人');

  // First round: the question for the report, the top form, is answered with cancel, and the
  // report can still be used.
  await follow('search');
  await on('confirm-cancel').click();
  await on('report-submit').click({ trial: true });
  // Second round: the report is dropped, then the to-do form asks for itself. Cancelling there
  // keeps its words, though the report is gone.
  await follow('search');
  await on('drop-input').click();
  await on('report-dialog').waitFor({ state: 'detached' });
  await on('confirm-cancel').click();
  await on('bk-todo-save').click({ trial: true });
  expect(await on('bk-todo-title').inputValue()).toBe('买胶带');
  // Third round: only the to-do form is left to ask, and once it is dropped the search opens.
  await follow('search');
  await on('drop-input').click();
  await on('search-list').waitFor();
});

test('a form whose save asks for something on another page does not close for it without a question', async () => {
  const { openApp } = await startTavlo();
  const page = await openApp();
  const { on } = phone(page);
  const refusal = { ok: false, code: 'captcha_required', message: '请先完成验证' };
  // Only the POST that saves is refused; reading the list still reaches the service. The header is
  // needed because a browser withholds a reply from another origin that lacks it.
  await page.route('**/bookings/todos', (route) =>
    route.request().method() === 'POST'
      ? route.fulfill({ status: 403, headers: { 'access-control-allow-origin': '*' }, json: refusal })
      : route.continue(),
  );
  for (const id of ['tab-miniApps', 'more-tile-bookings_tasks', 'bk-fab', 'bk-fab-todo'])
    await on(id).click();
  await on('bk-todo-title').fill('买胶带');
  await on('bk-todo-save').click();
  await on('gate-go').click();
  // Going on to the other page would close the form, so it asks. Cancel has to leave the form in
  // reach, with its words.
  await on('confirm-cancel').click();
  await on('bk-todo-save').click({ trial: true });
  expect(await on('bk-todo-title').inputValue()).toBe('买胶带');
});
