/*
 * Follows guests who want something that needs an account, and checks that they get it after
 * signing in. A tap raises the sign-in, then some accounts have a step to finish, such as a
 * profile or new terms, and after it the app should carry on with what was tapped. One test signs
 * up by e-mail, a table pairs wishes with kinds of newcomers, and the last two cover a step left
 * open and an account about to be deleted.
 */
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { inFront, signInAsGuest, startTavlo } from './tavlo.ts';

/**
 * Takes only the page, as agree does, so that either can stand as the step of a newcomer in the
 * table below.
 */
const fillInProfile = async (page: Page) => {
  await page.getByTestId('setup-nickname').fill('新来的小满');
  await page.getByTestId('setup-gender').selectOption({ label: '女' });
  await page.getByTestId('setup-role-photographer').tap();
  await page.getByTestId('setup-submit').tap();
};

const agree = async (page: Page) => {
  await page.getByTestId('consent-agree').tap();
  await page.getByTestId('consent-accept').tap();
};

test('whoever signs up by e-mail over a card stands on it again, and follows its owner', async () => {
  const { openApp, messages } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest', path: '?link=https://www.tavlo.test/u/linxia' });
  // The way to the sign-up is walked twice, because the reload throws the first attempt away. The
  // card must still be there for the second.
  const signUp = async () => {
    await page.getByTestId('card-follow').tap();
    await page.getByTestId('guest-login-go').tap();
    await page.getByTestId('login-tab-register').tap();
  };
  await signUp();
  // The phone may drop the page while the mail is read.
  await page.reload();
  await signUp();
  await page.getByTestId('register-email').fill('xinren@example.com');
  await page.getByTestId('register-email-agree').tap();
  await page.getByTestId('register-email-send').tap();
  await page.getByTestId('register-verify').waitFor();
  // The code is read from the newest message: six digits after 验证码. If none is found the field
  // gets an empty text, and the sign-up cannot get past this point.
  await page.getByTestId('auth-code').fill(/验证码 (\d{6})/.exec(messages.at(-1) ?? '')?.[1] ?? '');
  await page.getByTestId('register-verify').tap();
  await page.getByTestId('register-password').fill('Lange Wege 2026!');
  await page.getByTestId('register-confirm').fill('Lange Wege 2026!');
  await page.getByTestId('register-age').tap();
  await page.getByTestId('register-create').tap();
  await fillInProfile(page);
  // The follow was tapped before the account existed and is not tapped again, so the app has to
  // carry it out itself.
  await inFront(page, 'card-follow').getByText('已关注').waitFor();
});

/** What a guest taps, and where it leads once they are in. */
const wishes = [
  {
    wish: 'to follow from a card',
    path: '?link=https://www.tavlo.test/u/linxia',
    taps: ['card-follow'],
    // The changed label shows that the follow was done, not just that the card is open. A plain
    // string in this place is the key of a control to wait for.
    there: (page: Page) => inFront(page, 'card-follow').getByText('已关注'),
  },
  {
    wish: 'a work in their queues',
    path: '?link=https://www.tavlo.test/artwork/202609180004',
    taps: ['detail-expand', 'detail-queue'],
    there: 'queue-manage',
  },
  { wish: 'their own card', taps: ['top-scan', 'scan-sheet-card'], there: 'card-home' },
  { wish: 'the settings', taps: ['top-menu', 'drawer-settings'], there: 'settings-page' },
  {
    wish: 'news about the weather',
    taps: ['top-menu', 'drawer-more', 'more-tile-shooting_tools', 'cal-switch-alerts'],
    there: 'photo-alerts-list',
  },
] as const;
/**
 * Each account lacks one thing, and its step supplies just that.
 */
const newcomers = [
  { who: 'has to fill in the profile', account: '13800138001', step: fillInProfile },
  { who: 'has to agree to new terms', account: '13800138002', step: agree },
];

// Five wishes times two newcomers make ten tests.
test.each(wishes.flatMap((wish) => newcomers.map((newcomer) => ({ ...wish, ...newcomer }))))(
  'a guest who wants $wish and $who gets there',
  async ({ taps, there, account, step, ...wish }) => {
    const { openApp } = await startTavlo({ switches: { guest_browse: true } });
    // Only two wishes have a path; the others start without one.
    const page = await openApp({ as: 'guest', path: 'path' in wish ? wish.path : undefined });
    for (const id of taps) await inFront(page, id).tap();
    await signInAsGuest(page, account);
    await step(page);
    await (typeof there === 'string' ? inFront(page, there) : there(page)).waitFor();
    // Whoever has finished the step must not be stopped at the gate again.
    expect(await page.getByTestId('gate-go').count()).toBe(0);
  },
);

test('whoever leaves the step open is signed in, and nothing was done for them; later it leads back to the card', async () => {
  const { openApp } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest', path: '?link=https://www.tavlo.test/u/linxia' });
  const follow = inFront(page, 'card-follow');
  await follow.tap();
  await signInAsGuest(page, '13800138001');
  await page.getByTestId('setup-nickname').waitFor();
  await page.keyboard.press('Escape');
  // The match is exact because 已关注 contains 关注 too, and would pass although nothing should have
  // been followed.
  await follow.getByText('关注', { exact: true }).waitFor();
  await follow.tap();
  // The guest is signed in by now, so the tap leads to the gate and not to the sign-in.
  await page.getByTestId('gate-go').tap();
  await fillInProfile(page);
  await page.getByTestId('profile-setup-page').waitFor({ state: 'detached' });
  // This way back to the card does not follow by itself; it takes another tap.
  await follow.tap();
  await follow.getByText('已关注').waitFor();
});

test('whoever has asked for the deletion of the account reads that first', async () => {
  const { openApp } = await startTavlo({ switches: { guest_browse: true } });
  const page = await openApp({ as: 'guest', path: '?link=https://www.tavlo.test/u/linxia' });
  await page.getByTestId('card-follow').tap();
  await signInAsGuest(page, '13800138005');
  await page.getByTestId('deletion-page').waitFor();
  await page.keyboard.press('Escape');
  // Signing in to this account has not carried out the follow that was tapped before.
  await inFront(page, 'card-follow').getByText('关注', { exact: true }).waitFor();
});
