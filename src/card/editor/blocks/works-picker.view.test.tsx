/*
 * Runs the picker in a browser against a service that first fails and then answers, up to the ids
 * that it confirms.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../../../app-scope.ts';
import { testApp } from '../../../test-app.ts';
import { showView } from '../../../ui/test-view.ts';
import { WorksPicker } from './works-picker.tsx';

test('works that could not be loaded come when asked again, as squares to be chosen', async () => {
  let isCut = true;
  const works = ['a', 'b', 'c', 'd'].map((image_id) => ({ image_id, thumb_url: '' }));
  // `isCut` is read at each request, so the same app can fail first and deliver later.
  const { app } = await testApp(() => (isCut ? { fault: 'socket' } : { json: { ok: true, items: works } }));
  const onConfirm = vi.fn();
  showView(
    <AppScopeContext.Provider value={app}>
      <div style={{ display: 'flex', flexDirection: 'column', width: '320px', height: '500px' }}>
        <WorksPicker most={2} onConfirm={onConfirm} />
      </div>
    </AppScopeContext.Provider>,
  );
  const retry = page.getByRole('button', { name: '重试' });
  await expect.element(retry).toBeVisible();
  isCut = false;
  await userEvent.click(retry);
  // Two is the limit, so the third tap, on c, changes nothing.
  for (const id of ['d', 'b', 'c']) await userEvent.click(page.getByTestId(`work-${id}`));
  const { width, height } = page.getByTestId('work-a').element().getBoundingClientRect();
  // 107 is a third of the 320 pixels, rounded; 0 means that the tile is as high as it is wide.
  expect([Math.round(width), Math.round(height - width)]).toEqual([107, 0]);
  await userEvent.click(page.getByTestId('works-confirm'));
  expect(onConfirm).toHaveBeenCalledWith(['d', 'b']);
});
