/*
 * Runs the settings view in a browser against a fake service: it swaps two cells through the
 * options sheet and then resets the bar. LayerHost is there because the sheet is drawn as a layer.
 */
import { expect, test } from 'vitest';
import { page } from 'vitest/browser';
import { testClient } from '../../net/test-client.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import { NavLayoutState } from './nav-layout-state.ts';
import { NavSettings } from './nav-settings.tsx';

const entry = (key: string, label: string) => ({ key, label, group: 'core', icon: ['c:12,12,7'] });
const entries = [entry('search', '搜索'), entry('ranking', '排行榜'), entry('a', '拍摄工具与摄影日历')];

test('a cell of the bar takes another entry, and the two change places', async () => {
  const sent: unknown[] = [];
  let slots = entries;
  const { client } = await testClient(({ json }) => {
    // Loading sends no body, so the list holds nothing but saves.
    if (json) sent.push(json);
    if (json) slots = [entries[1]!, entries[0]!, entries[2]!];
    // The flag is false for the first load and true in the answer to a save. This is what turns
    // the reset button from disabled to enabled.
    return { json: { ok: true, slots, entries, customized: { slots: json !== undefined } } };
  });
  const navLayout = new NavLayoutState(client);
  showView(
    <LayerHost>
      <NavSettings navLayout={navLayout} onChanged={() => {}} />
    </LayerHost>,
  );
  await expect.element(page.getByTestId('nav-reset')).toBeDisabled();
  await page.getByTestId('nav-slot-bottom-0').click();
  await expect.element(page.getByText('在第 2 格，选它会和这一格互换')).toBeVisible();
  await page.getByTestId('nav-opt-ranking').click();
  // The tap was in the bottom bar and the check is in the top one, as both must follow the same
  // layout.
  await expect.element(page.getByTestId('nav-slot-top-0')).toHaveTextContent('排行榜');
  // The whole list of slots is sent, with both changed places in a single request.
  expect(sent).toEqual([{ slots: ['ranking', 'search', 'a'] }]);
  await page.getByTestId('nav-reset').click();
  await expect.poll(() => sent.at(-1)).toEqual({ reset: ['slots'] });
});
