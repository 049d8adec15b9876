/*
 * Runs the real sign-in page in a browser, with layers around it and a service that refuses every
 * request, to check what the state tests cannot: links, focus, layout and scrolling. Each test
 * opens the page through openSignIn and works it by test ids. Whether links lead to pages of the
 * app or to the web is set by isNative.
 */
import { signal } from '@preact/signals';
import { expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type AppScope, AppScopeContext } from '../../app-scope.ts';
import { testClient } from '../../net/test-client.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../ui/test-view.ts';
import { SignInPage } from './sign-in-page.tsx';

/**
 * The answer to a sign-in. Every other request gets loginFirst, also with status 403, so the
 * appeal page can open and ask for an account.
 */
const refusal = { ok: false, code: 'account_restricted', message: '账号已被停用' };
const loginFirst = { ok: false, code: 'appeal_login_required', message: '请先登录申诉页。' };

async function openSignIn({ isNative }: { isNative: boolean }) {
  // The layer stack is shared by the whole module. A dialog or page left open by one test would
  // otherwise lie over the next one.
  onTestFinished(() => layers.closeAll());
  const { client, phone } = await testClient(
    ({ url }) => ({ status: 403, json: url.pathname.endsWith('/login') ? refusal : loginFirst }),
    { signedIn: false },
  );
  // Holds just a part of the scope, hence the cast further down. With config undefined, the page
  // shows neither the notice about closed sign-in nor the guest link.
  const app: Partial<AppScope> = {
    api: client,
    deps: phone.deps,
    config: signal(undefined),
    lowDataMode: signal(false),
    isNativeFeatureOn: () => isNative,
  };
  const openAuthPage = vi.fn();
  showView(
    <AppScopeContext.Provider value={app as AppScope}>
      <LayerHost>
        <SignInPage openAuthPage={openAuthPage} />
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  return { openAuthPage };
}

const tap = (id: string) => userEvent.click(page.getByTestId(id));

test('where the service keeps these pages for itself, its own ones open', async () => {
  const { openAuthPage } = await openSignIn({ isNative: false });
  // With the feature off, each link must hand over its title and path unchanged and in the order
  // tapped.
  for (const link of ['login-tab-register', 'login-forgot', 'login-appeal']) await tap(link);
  expect(openAuthPage.mock.calls).toEqual([
    ['注册', '/register'],
    ['找回密码', '/recover'],
    ['申诉', '/appeal'],
  ]);
});

test('someone whose account is disabled gets to the appeal from the refusal', async () => {
  await openSignIn({ isNative: true });
  await userEvent.fill(page.getByTestId('login-account'), '13800138003');
  await userEvent.fill(page.getByTestId('login-password'), 'secret');
  // Ticked beforehand, so that submitting goes straight to the request and no agreement sheet
  // comes up in between.
  await tap('login-agree');
  await tap('login-submit');
  await tap('gate-go');
  await expect.element(page.getByTestId('appeal-account')).toBeVisible();
});

test('an error goes when its field changes, and nothing moves under the hand that types', async () => {
  await openSignIn({ isNative: true });
  const password = page.getByTestId('login-password');
  await userEvent.fill(page.getByTestId('login-account'), '13800138003');
  // The password is still empty here, so the state marks that field and sends nothing. The
  // agreement plays no part, because the empty fields are checked before it.
  await tap('login-submit');
  await expect.element(page.getByTestId('login-notice')).toBeVisible();
  await expect.element(password).toBeInvalid();
  // A function, because the position has to be measured anew: once with the message showing and
  // once after a single typed letter has removed it. Equal values prove that the slot kept its
  // height.
  const top = () => password.element().getBoundingClientRect().top;
  const before = top();
  await userEvent.type(password, 's');
  await expect.element(page.getByTestId('login-notice')).not.toBeInTheDocument();
  await expect.element(password).toBeValid();
  expect(top()).toBe(before);
});

test('after a refusal the keyboard goes on from the button', async () => {
  await openSignIn({ isNative: true });
  await userEvent.fill(page.getByTestId('login-account'), '13800138003');
  await tap('login-agree');
  // Enter in the password field takes the same route as the button, so the focus already sits on
  // the button when the dialog opens. Closing the dialog with Escape must bring it back there and
  // not to the field.
  await userEvent.type(page.getByTestId('login-password'), 'secret{Enter}');
  await expect.element(page.getByTestId('gate-restricted')).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(page.getByTestId('login-submit')).toHaveFocus();
});

test('a finger reaches the end of the page on a short phone', async () => {
  // Short enough that the appeal link starts below the lower edge at 480. The size is set back
  // afterwards, since the viewport outlives the test.
  await page.viewport(360, 480);
  onTestFinished(() => page.viewport(412, 860));
  await openSignIn({ isNative: true });
  const appeal = page.getByTestId('login-appeal').element();
  expect(appeal.getBoundingClientRect().top).toBeGreaterThan(480);
  // Moves the finger up by 340 pixels, from 400 to 60, starting in the middle of the page. The
  // position is polled afterwards because scrolling may go on after the finger has lifted.
  await dragFinger([180, 400], [180, 60]);
  await expect.poll(() => appeal.getBoundingClientRect().bottom).toBeLessThan(480);
});
