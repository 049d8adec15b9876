/*
 * Runs the arranging sheet in a browser against a fake service that can be cut off, and checks
 * that a failed save keeps both the sheet and its edits. The real page and nav states are used, so
 * the test covers the whole way from a tap to the request body.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { testClient } from '../../net/test-client.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { LayerHost } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import { openArrangeSheet } from './arrange-sheet.tsx';
import { MorePageState } from './more-page-state.ts';
import { NavLayoutState } from './nav-layout-state.ts';

const order = ['a', 'b'];
const entries = order.map((key) => ({ key, label: `工具 ${key}`, icon: [] }));

test('what was arranged without a network stays in the sheet until it is saved', async () => {
  // `isReachable` is read at each request, so the test can cut the network midway; `sent` collects
  // request bodies only, not the reads.
  const service = { isReachable: true, sent: [] as unknown[] };
  const { client } = await testClient(({ json }) => {
    if (!service.isReachable) return { fault: 'socket' };
    if (json) service.sent.push(json);
    return { json: { ok: true, entries, layout: { order }, visible: order } };
  });
  const nav = new NavLayoutState(client);
  const app = {
    api: client,
    // False means that nobody dealt with the error, so its message goes on to the sheet.
    handleApiErrorWithRecovery: async () => false,
    requireSignedIn: async () => true,
  };
  const more = new MorePageState(app, nav);
  onTestFinished(() => {
    layers.closeAll();
    more.close();
    nav.close();
  });
  // Must come first: without a layout `openArrangeSheet` returns at once and shows nothing.
  await nav.load();
  showView(<LayerHost>.</LayerHost>);
  const closed = vi.fn();
  void openArrangeSheet(more, nav).then(closed);
  await page.getByTestId('more-hide-a').click();
  service.isReachable = false;
  await page.getByTestId('more-done').click();
  await expect.element(page.getByTestId('more-editor-error')).toHaveTextContent('网络连接失败');
  expect(closed).not.toHaveBeenCalled();
  service.isReachable = true;
  await page.getByTestId('more-done').click();
  await expect.poll(() => closed.mock.calls.length).toBe(1);
  // Hiding `a` turns the order a, b into b, a, since hidden entries go last. There is one body
  // because the first attempt already failed at the read that precedes the write.
  expect(service.sent).toEqual([{ layout: { order: ['b', 'a'], pinned: [], hidden: ['a'] } }]);
});
