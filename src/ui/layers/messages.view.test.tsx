import { render } from 'preact';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import {
  copyTextWithSnack,
  ErrorSlot,
  MessageHost,
  showSnackMessage,
  withPermissionBanner,
} from './messages.tsx';
import { showView } from './show-view.ts';

const snack = () =>
  page
    .getByTestId('snack-message')
    .elements()
    .map((element) => element.textContent);
const drawn = () => new Promise(requestAnimationFrame);

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  showView(<MessageHost />);
});
afterEach(() => {
  vi.runAllTimers();
  vi.useRealTimers();
});

test('a message replaces the former and has its own four seconds', async () => {
  showSnackMessage('第一条');
  vi.advanceTimersByTime(3000);
  showSnackMessage('第二条');
  await drawn();
  expect(snack()).toEqual(['第二条']);
  vi.advanceTimersByTime(3999);
  await drawn();
  expect(snack()).toEqual(['第二条']);
  vi.advanceTimersByTime(1);
  await drawn();
  expect(snack()).toEqual([]);
});

const copies = async () => true;
const refuses = async () => false;
const breaks = () => Promise.reject(new Error('no clipboard'));

test.each([
  ['says so', copies, undefined, ['已复制']],
  ['says how to do it by hand when refused', refuses, undefined, ['复制失败，请长按文字手动复制']],
  ['says how to do it by hand when it fails', breaks, undefined, ['复制失败，请长按文字手动复制']],
  ['says nothing on a screen that has gone', copies, AbortSignal.abort(), []],
])('copying %s', async (_, writeText, closed, shown) => {
  await copyTextWithSnack({ writeText }, 'https://www.tavlo.test/u/1', undefined, closed);
  await drawn();
  expect(snack()).toEqual(shown);
});

test('the permission banner goes with its request, also when that fails', async () => {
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
    render(<ErrorSlot message={message} busy={busy} />, form);
    return form.offsetHeight;
  };
  const shown = heightWith('账号或密码不正确', false);
  expect(heightWith('', true)).toBe(shown);
  expect(page.getByRole('alert').elements()).toEqual([]);
  expect(heightWith('', false)).toBe(0);
});
