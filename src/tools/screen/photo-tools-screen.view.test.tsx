/*
 * Shows the tools beside a calendar on narrow screens and with doubled text, and checks that no
 * tab label is cut off. It then leaves the calendar for another tab to see the notice.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { showView } from '../../ui/test-view.ts';
import { PhotoToolsScreen } from './photo-tools-screen.tsx';

test.each([
  [360, '100%'],
  [412, '100%'],
  [360, '200%'],
])(
  'beside the calendar each tool has its tab on one line, %i pixels wide with text at %s',
  async (width, size) => {
    await page.viewport(width, 800);
    document.documentElement.style.fontSize = size;
    // Registered before the first check, so the text size and viewport are put back for later
    // tests even if this one fails.
    onTestFinished(async () => {
      document.documentElement.style.fontSize = '';
      await page.viewport(412, 860);
    });
    const { app } = await testApp();
    showView(
      <AppScopeContext.Provider value={app}>
        <PhotoToolsScreen calendar={<p>月亮</p>} />
      </AppScopeContext.Provider>,
    );
    await expect.element(page.getByText('月亮')).toBeVisible();
    const labels = [...document.querySelectorAll('[data-testid^=mtab-] > span')];
    expect(labels.map((label) => label.textContent)).toEqual(['摄影日历', '色温', '光比', '配色']);
    // A label whose content is wider than its box would be listed here.
    expect(labels.filter((label) => label.scrollWidth > label.clientWidth)).toEqual([]);
    await userEvent.click(page.getByTestId('mtab-temp'));
    await expect.element(page.getByText(/^色温、光比、配色全部在你的手机上计算/)).toBeVisible();
  },
);
