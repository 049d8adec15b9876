/*
 * Shows the billing screen in a real browser, with a test service behind it, and works it by click
 * and key. `open` puts the screen into the app's scope and a layer host, in a box of fixed height
 * so that the page has to scroll. It returns the links that were opened, the errors passed on for
 * recovery, and a way to sign in as somebody else.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../app-scope.ts';
import { testTokens } from '../net/test-client.ts';
import { deferred, type TestAnswer, type TestService } from '../platform/test-dependencies.ts';
import { testApp } from '../test-app.ts';
import { LayerHost } from '../ui/layers/layers.tsx';
import { showView } from '../ui/test-view.ts';
import { BillingScreen } from './billing-screen.tsx';

const method = (provider: string, usable: boolean) => ({ provider, label: provider, usable });
/**
 * A tier of 6 becomes 600 in minor units, with the credits text "60". The unusable method stands
 * between two usable ones, so that moving from one to the other has to skip it.
 */
const overview = {
  topup: {
    open: true,
    tiers: [6, 30, 98].map((yuan) => ({ minor: yuan * 100, credits_text: `${yuan}0`, amount: `¥${yuan}` })),
    rules: ['长期有效', '不能转让'],
  },
  pay: {
    methods: [method('wechat', true), method('unionpay', false), method('alipay', true)],
    agree_text: '我同意《规则》，已满 18 岁',
    agree_url: '/rules',
    terms_version: '1',
  },
};

async function open(path: string, service: TestService) {
  const { app, phone, recovered, session } = await testApp(service);
  const opened: string[] = [];
  // `push` gives the new length, so the replacement notes the address and answers true.
  const whole = { ...app, openExternalUri: async ({ href }: URL) => opened.push(href) > 0 };
  showView(
    <AppScopeContext.Provider value={whole}>
      <LayerHost>
        <div style={{ display: 'flex', flexDirection: 'column', height: '500px' }}>
          <BillingScreen path={path} opensCheckout={false} />
        </div>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  // The tokens come first: raising `session` changes the key of the screen, and the new one loads
  // at once with whatever tokens are there.
  const signIn = async (name: string) => {
    await app.api.tokens.startSession(testTokens(phone, name));
    session.value++;
  };
  return { opened, recovered, signIn };
}

test('what can not be used is never chosen, and the rules are read without being agreed to', async () => {
  const { opened } = await open('/billing/topup', () => ({ json: { ok: true, ...overview } }));
  // The first usable method is chosen as soon as the overview arrives.
  const wechat = page.getByTestId('billing-method-wechat');
  await expect.element(wechat).toBeChecked();
  (page.getByTestId('billing-method-unionpay').element() as HTMLElement).click();
  await expect.element(wechat).toBeChecked();
  await userEvent.click(wechat);
  // One step down from wechat passes over unionpay.
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(page.getByTestId('billing-method-alipay')).toBeChecked();

  // The message shows beside the box that it asks the user to tick.
  await userEvent.click(page.getByTestId('billing-pay'));
  // On this tab the box at the top of the page stays empty, so the test id finds just the one near
  // the button.
  await expect.element(page.getByTestId('billing-message')).toBeInViewport();
  await expect.element(page.getByTestId('billing-agree-box')).toBeInViewport();
  // The exact match finds the link itself, not the whole sentence around it.
  await userEvent.click(page.getByText('《规则》', { exact: true }));
  expect(opened).toEqual(['https://www.tavlo.test/rules']);
  const box = page.getByTestId('billing-agree-box');
  await expect.element(box).not.toBeChecked();
  // Clicks near the start of the sentence, clear of the link inside it, which would open the rules
  // instead of setting the tick.
  await userEvent.click(page.getByText('我同意'), { position: { x: 6, y: 8 } });
  await expect.element(box).toBeChecked();
});

test('an overview that is refused says why, and can be asked for again', async () => {
  let hasAgreed = false;
  const refusal = { status: 403, json: { ok: false, code: 'consent_required', message: '请先同意协议。' } };
  // The flag is read at each request, so the retry gets the good answer.
  const { recovered } = await open('/billing', () => (hasAgreed ? { json: { ok: true } } : refusal));
  await expect.element(page.getByText('请先同意协议。')).toBeVisible();
  expect(recovered[0]?.code).toBe('consent_required');
  hasAgreed = true;
  await userEvent.click(page.getByTestId('billing-retry'));
  // An empty overview is valid too: it offers nothing for sale.
  await expect.element(page.getByTestId('billing-credits')).toHaveTextContent('0');
});

test('whoever signs in over the open page sees the own credits, and never those of the user before', async () => {
  const answer = (available: number) => ({ json: { ok: true, credits: { available } } });
  // Holds back the second user's answer, so that the time between signing in and loading can be
  // looked at.
  const second = deferred<TestAnswer>();
  const { signIn } = await open('/billing', ({ headers }) =>
    headers.authorization?.includes('second') ? second.promise : answer(111),
  );
  const credits = page.getByTestId('billing-credits');
  await expect.element(credits).toHaveTextContent('111');
  await signIn('second');
  // The answer is still outstanding here: a screen kept from the first user would go on showing
  // 111.
  await expect.element(credits).not.toBeInTheDocument();
  second.resolve(answer(222));
  await expect.element(credits).toHaveTextContent('222');
});
