/*
 * Runs the message components in a real browser page, with only the timeout functions faked, so
 * that seconds pass at once while drawing goes on as usual. Most tests trigger a message, move the
 * fake clock where time matters, wait for a frame and then read the page. The shown message and
 * its timer are module state in messages.tsx and outlive a mounted host, so they have to be
 * emptied between tests.
 */
import { render } from 'preact';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { showView } from '../test-view.ts';
import { layers } from './layer-stack.ts';
import { LayerHost } from './layers.tsx';
import {
  copyTextWithSnack,
  ErrorSlot,
  MessageHost,
  showSnackMessage,
  withPermissionBanner,
} from './messages.tsx';
import { showStyledBottomSheet } from './sheets.tsx';

/**
 * Gives a list, so that no message reads as []. `textContent` runs the message, a text to copy and
 * the button's label together without spaces.
 */
const snack = () =>
  page
    .getByTestId('snack-message')
    .elements()
    .map((element) => element.textContent);
/**
 * A changed signal is not drawn at once. Frames are not among the faked timers, so this wait
 * really ends.
 */
const drawn = () => new Promise(requestAnimationFrame);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  showView(<MessageHost />);
});
afterEach(() => {
  // Replaces a message that would stay until it is closed.
  showSnackMessage('最后一条');
  // Fires the timer of the message above, which empties the signal. It must run before the real
  // timers return, because that timer exists only on the fake clock.
  vi.runAllTimers();
  vi.useRealTimers();
});

test('a message replaces the former and has its own four seconds', async () => {
  showSnackMessage('第一条');
  vi.advanceTimersByTime(3000);
  showSnackMessage('第二条');
  await drawn();
  expect(snack()).toEqual(['第二条']);
  // 3999 ms after the second message is 6999 ms after the first. If the first timer had not been
  // cleared, it would have taken the second message away after 1000 ms.
  vi.advanceTimersByTime(3999);
  await drawn();
  expect(snack()).toEqual(['第二条']);
  vi.advanceTimersByTime(1);
  await drawn();
  expect(snack()).toEqual([]);
});

const copies = async () => true;
const refuses = async () => false;
/**
 * A function, so that the rejection arises only when the copying calls it and can catch it.
 */
const breaks = () => Promise.reject(new Error('no clipboard'));
const uncopied = '复制失败，请长按文字手动复制https://www.tavlo.test/u/1关闭';

test.each([
  ['says so', copies, undefined, ['已复制']],
  ['gives the text to be copied by hand when refused', refuses, undefined, [uncopied]],
  ['gives the text to be copied by hand when it fails', breaks, undefined, [uncopied]],
  ['says nothing on a screen that has gone', copies, AbortSignal.abort(), []],
])('copying %s', async (_, writeText, closed, shown) => {
  // `undefined` as the message selects the default words, which the first case expects.
  await copyTextWithSnack({ writeText }, 'https://www.tavlo.test/u/1', undefined, closed);
  await drawn();
  expect(snack()).toEqual(shown);
});

test('a text to be copied by hand is selected whole, and waits until it is closed', async () => {
  await copyTextWithSnack({ writeText: refuses }, 'https://www.tavlo.test/u/1');
  // With a text to copy no timer is set, so even a minute changes nothing.
  vi.advanceTimersByTime(60_000);
  await page.getByText('tavlo.test').last().tripleClick();
  expect(getSelection()?.toString()).toBe('https://www.tavlo.test/u/1');
  await page.getByRole('button', { name: '关闭' }).click();
  await expect.poll(snack).toEqual([]);
});

test('nothing is said of a text that turned out empty', async () => {
  expect(await copyTextWithSnack({ writeText: refuses }, Promise.resolve(''))).toBe(false);
  await drawn();
  expect(snack()).toEqual([]);
});

test('the permission banner goes with its request, also when that fails', async () => {
  // Replaced as soon as the action runs. That happens within the call of `withPermissionBanner`,
  // before its first wait, so `fail` is the real `reject` further down.
  let fail = (_: Error) => {};
  const request = withPermissionBanner('相机权限使用说明', '用于拍照。', () => {
    return new Promise((_, reject) => {
      fail = reject;
    });
  });
  await drawn();
  expect(page.getByTestId('permission-banner').elements()).toHaveLength(1);
  fail(new Error('refused'));
  await expect(request).rejects.toThrow('refused');
  await drawn();
  expect(page.getByTestId('permission-banner').elements()).toEqual([]);
});

test("a form's error keeps its place while the next attempt runs", () => {
  const form = showView(<div />);
  const heightWith = (message: string, busy: boolean) => {
    // Rendering into the same element updates the one ErrorSlot, so the text it remembers lasts
    // from call to call.
    render(<ErrorSlot message={message} busy={busy} />, form);
    return form.offsetHeight;
  };
  const shown = heightWith('账号或密码不正确', false);
  expect(heightWith('', true)).toBe(shown);
  expect(page.getByRole('alert').elements()).toEqual([]);
  // No message and not busy clears the remembered text, so the slot is empty again.
  expect(heightWith('', false)).toBe(0);
});

test('a message covers nothing of the sheet that is open, and comes down when it has gone', async () => {
  showView(
    <div style={{ position: 'fixed', inset: 0 }}>
      <LayerHost>feed</LayerHost>
    </div>,
  );
  // `beforeEach` has drawn a host too, so the same message may stand in the page twice; this takes
  // the later one.
  const bottomEdge = () => page.getByTestId('snack-message').last().element().getBoundingClientRect().bottom;
  const topEdge = () => page.getByTestId('sheet').element().getBoundingClientRect().top;
  showSnackMessage('近 30 天的统计是会员功能，开通会员后可以查看。');
  const closed = showStyledBottomSheet(() => <div style={{ height: '300px' }} />, { testId: 'sheet' });
  await expect.poll(() => innerHeight - topEdge()).toBeGreaterThan(300);
  expect(bottomEdge()).toBeLessThan(topEdge());
  layers.closeAll();
  await closed;
  // The fake clock has not moved, so the message is still there to be measured after the sheet has
  // gone.
  await expect.poll(() => Math.round(innerHeight - bottomEdge())).toBe(84);
});
