/*
 * Each test opens a picker inside a freshly mounted layer host, keeps the promise it returns, acts
 * on the sheet, and awaits the promise at the end for the chosen value. The promise settles only
 * once something is chosen or the sheet is dismissed, so it must not be awaited earlier.
 * Afterwards all layers are closed, and the next test waits until the stack is empty.
 */
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { layers } from '../layers/layer-stack.ts';
import { LayerHost } from '../layers/layers.tsx';
import { dragFinger, showView } from '../test-view.ts';
import { pickClockTime, showDayPicker } from './date-time-pickers.tsx';

const today = '2026-05-12';
const tap = (testId: string) => userEvent.click(page.getByTestId(testId).last());
const isMonth = (name: string) => expect.element(page.getByTestId('month-title')).toHaveTextContent(name);

beforeEach(() => {
  showView(<LayerHost>.</LayerHost>);
});
afterEach(() => {
  layers.closeAll();
  return vi.waitUntil(() => layers.layers.length === 0);
});

test('a day is chosen by a tap, after arrows, a swipe, or the choice of a month', async () => {
  // An empty string is not a day, so the calendar opens at `today`.
  const day = showDayPicker('', { today });
  await isMonth('2026年5月');
  await tap('month-next');
  await isMonth('2026年6月');
  await expect.element(page.getByTestId('day-2026-06-15')).toHaveAccessibleName('2026年6月15日 周一');
  const { left, right, top } = page
    .getByTestId('day-2026-06-15')
    .element()
    .closest('table')!
    .getBoundingClientRect();
  // From right to left, starting and ending 20 pixels inside the table's edges: this leads to the
  // following month.
  await dragFinger([right - 20, top + 150], [left + 20, top + 150]);
  await isMonth('2026年7月');
  await tap('month-title');
  await tap('year-2028');
  await tap('month-2028-02');
  // 2028 is a leap year, and lies within the three years after 2026 that the calendar spans by
  // default.
  await tap('day-2028-02-29');
  expect(await day).toBe('2028-02-29');
});

test('the keys move by days, weeks and months, within the bounds', async () => {
  const day = showDayPicker('2026-05-31', { today, firstDay: '2026-05-20' });
  await expect.element(page.getByTestId('day-2026-05-31')).toHaveFocus();
  await expect.element(page.getByTestId('day-2026-05-19')).toBeDisabled();
  await expect.element(page.getByTestId('month-previous')).toBeDisabled();
  await userEvent.keyboard('{PageDown}');
  // June has no 31st, so a month on from 31 May is its last day.
  await expect.element(page.getByTestId('day-2026-06-30')).toHaveFocus();
  // PageUp leads to 30 May, not back to the 31st. The first ArrowUp gives the 23rd; a further week
  // back would be the 16th, before the first day allowed, so the focus ends on the 20th.
  await userEvent.keyboard('{PageUp}{ArrowUp}{ArrowUp}{ArrowUp}');
  await expect.element(page.getByTestId('day-2026-05-20')).toHaveFocus();
  await userEvent.keyboard('{ArrowRight}{Enter}');
  expect(await day).toBe('2026-05-21');
});

test('the arrow keys lead to any month, and Enter takes it', async () => {
  const day = showDayPicker('2026-05-20', { today });
  await expect.element(page.getByTestId('day-2026-05-20')).toHaveFocus();
  await tap('month-title');
  // Three steps to the right lead from May to August. The day of the month is kept, so the last
  // Enter picks 20 August.
  await userEvent.keyboard('{Tab}{Tab}{ArrowRight}{ArrowRight}{ArrowRight}{Enter}');
  await isMonth('2026年8月');
  await expect.element(page.getByTestId('month-title')).toHaveFocus();
  await userEvent.keyboard('{Tab}{Tab}{Enter}');
  expect(await day).toBe('2026-08-20');
});

test('a day outside the bounds opens the calendar at the nearest one', async () => {
  const day = showDayPicker('2020-01-01', { today });
  // Without a first day the bound is 1 January three years before `today`: 2026 - 3 = 2023.
  await isMonth('2023年1月');
  layers.back();
  expect(await day).toBeUndefined();
});

test('a time takes an hour, a fifth minute and single steps', async () => {
  // Text that is no clock time falls back to 10:00.
  const time = pickClockTime('no time');
  await expect.element(page.getByText('10:00')).toBeVisible();
  expect(page.getByTestId('hour-24').elements()).toEqual([]);
  await tap('hour-9');
  await tap('minute-55');
  await tap('minute-more');
  await tap('time-ok');
  // Hour 9 keeps minute 0, giving 540 minutes; minute 55 makes it 595, and one step more 596,
  // which is 09:56.
  expect(await time).toBe('09:56');
});

test('every step and hour is within a small screen, also in double text size', async () => {
  const root = document.documentElement;
  await page.viewport(320, 568);
  root.style.fontSize = '200%';
  // Page size and text size outlast a test, so both are put back even after a failure.
  onTestFinished(async () => {
    root.style.fontSize = '';
    await page.viewport(412, 860);
  });
  void pickClockTime('09:30');
  await expect.element(page.getByTestId('minute-more')).toBeVisible();
  for (const id of ['minute-more', 'hour-23', 'time-ok']) {
    expect(page.getByTestId(id).element().getBoundingClientRect().right).toBeLessThanOrEqual(320);
  }
});

test('an end may be midnight, and keeps it', async () => {
  const end = pickClockTime('18:30', { isEnd: true });
  await tap('hour-24');
  await tap('time-ok');
  expect(await end).toBe('24:00');
  // Hour 24 is offered here without `isEnd`, because the initial time is already the end of the
  // day.
  const again = pickClockTime('24:00');
  await tap('time-ok');
  expect(await again).toBe('24:00');
});
