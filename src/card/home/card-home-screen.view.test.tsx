/*
 * Runs the start page of the card against a service whose figures fail at first, and checks that
 * the error stays through a return to the page and gives way to the figures once the network is
 * back.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost, pushPage } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import { CardHomeScreen } from './card-home-screen.tsx';

test('figures that did not come say so, also after a return in vain, and come with the network', async () => {
  let isCut = true;
  let asked = 0;
  const { app } = await testApp(({ url }) => {
    if (url.pathname.endsWith('/home')) return { json: { ok: true, home: { username: 'xu', url: '/u/xu' } } };
    // Counts every request except the one for the page itself.
    asked++;
    return isCut ? { fault: 'socket' } : { json: { ok: true, totals: { views: 41 }, options: [] } };
  });
  showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <CardHomeScreen onClose={() => {}} />
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  const failure = page.getByTestId('card-home-stats-error');
  await expect.element(failure).toBeVisible();
  void pushPage(() => <p>二维码</p>);
  // The last match is the pushed page: the screen below has a button with the same text.
  await expect.element(page.getByText('二维码').last()).toBeVisible();
  const before = asked;
  layers.closeAll();
  // Uncovering the screen must ask again, not just show the old error.
  await expect.poll(() => asked).toBeGreaterThan(before);
  await expect.element(failure).toBeVisible();
  isCut = false;
  dispatchEvent(new Event('online'));
  await expect.element(page.getByTestId('card-home-total-views')).toHaveTextContent('41');
});
