/*
 * Runs the whole calendar page in a real browser and operates it with fingers, mouse clicks and
 * keys. `showCalendar` answers the requests with made-up replies and hands back `opened`, the list
 * of addresses that the page has opened. The tests then compare what is visible, where it is on
 * the screen and what was opened. Since layout and scrolling settle late, many expectations poll
 * until they hold.
 */
import { expect, onTestFinished, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { AppScopeContext } from '../../app-scope.ts';
import { testApp } from '../../test-app.ts';
import { LayerHost, screenBackHandlers } from '../../ui/layers/layers.tsx';
import { dragFinger, showView } from '../../ui/test-view.ts';
import { addDays } from '../../values/days.ts';
import type { JsonObject } from '../../values/json.ts';
import { BookingCalendarPage } from './calendar-page.tsx';

/** The calendar on Friday, 1 May 2026, 10:00. */
async function showCalendar(
  view: string,
  replyFor: (start: string) => JsonObject = () => ({}),
  date?: string,
) {
  // Any request other than the one for the calendar is told that the introduction was seen, so
  // that it does not cover the page.
  const { app, opened } = await testApp(({ url }) => {
    const isCalendar = url.pathname === '/api/bookings/calendar';
    const reply = isCalendar ? replyFor(url.searchParams.get('start')!) : { intro_seen: true };
    return { json: { ok: true, ...reply } };
  });
  const place = showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>
          <BookingCalendarPage view={view} date={date} />
        </div>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  // Fills the viewport, which gives the page a height to measure and puts it under the screen
  // coordinates used by the drags.
  place.style.cssText = 'position: fixed; inset: 0';
  return { opened };
}

const label = () => page.getByTestId('cal-label-text');

test('the hours scroll under the finger, a swipe sideways turns the day', async () => {
  const { opened } = await showCalendar('day');
  const hours = page.getByTestId(/^cal-scroll-/);
  await expect.element(hours).toBeVisible();
  const top = () => hours.element().scrollTop;
  const before = top();
  // An hour is 48 pixels high, so the day opens at 376: eight o'clock, with 8 pixels to spare
  // above it.
  expect(before).toBe(8 * 48 - 8);
  // Moves 200 pixels up but 10 sideways, which has to count as scrolling and leave the day as it
  // is.
  await dragFinger([250, 600], [240, 400]);
  await expect.poll(top).toBeGreaterThan(before + 40);
  await expect.element(label()).toHaveTextContent('5月1日 周五');

  // Moves 180 pixels to the left and 10 down, which has to count as a swipe to the next day.
  await dragFinger([300, 500], [120, 510]);
  await expect.element(label()).toHaveTextContent('5月2日 周六');
  await dragFinger([120, 500], [300, 510]);
  await expect.element(label()).toHaveTextContent('5月1日 周五');
  // A finger that rests before it lifts does not turn the page.
  await dragFinger([300, 500], [120, 510], 200);
  await expect.element(label()).toHaveTextContent('5月1日 周五');
  // None of the drags may have been taken for a tap, which would have opened something.
  expect(opened).toEqual([]);
});

test('a tap and a long press on a free hour plan a shoot there, one on an order opens it alone', async () => {
  const booking = { booking_id: 4, date: '2026-05-01', start_time: '10:00', end_time: '11:00', event_id: 1 };
  const { opened } = await showCalendar('day', () => ({ bookings: [booking] }));
  await expect.element(page.getByTestId('cal-block-4')).toBeVisible();
  const { left, top } = page.getByTestId('cal-col-2026-05-01').element().getBoundingClientRect();
  // A point 5 pixels below the start of the hour, seen from the top of the column: 13 gives 629.
  // The column's top may lie above the screen, as the hours are scrolled.
  const at = (hour: number) => [left + 100, top + hour * 48 + 5] as const;
  await dragFinger(at(13), at(13));
  await dragFinger(at(14), at(14), 700);
  // This point lies within the order from 10:00 to 11:00. The exact list below shows that the tap
  // opens the order and does not plan a shoot as well.
  await dragFinger(at(10), at(10));
  await expect
    .poll(() => opened)
    .toEqual([
      'web /mini-apps/shoot-plans/new?date=2026-05-01&start=13:00',
      'web /mini-apps/shoot-plans/new?date=2026-05-01&start=14:00',
      '/mini-apps/bookings/4',
    ]);
  // The free time touched last stays marked; the tap on the order has not moved it.
  await expect.element(page.getByTestId('cal-pick-14:00')).toBeInTheDocument();
});

test('in the month a tap shows the day, a long press plans a shoot and shows nothing', async () => {
  const { opened } = await showCalendar('month', () => ({
    todos: [{ todo_id: 1, title: '买胶带', date: '2026-05-12' }],
  }));
  const cell = page.getByTestId('cal-day-2026-05-12');
  // The name for screen readers and voice control contains the visible texts.
  await expect.element(cell).toHaveAccessibleName(/^5月 ?12 ?日，1 项 ?买胶带$/);
  await userEvent.click(cell);
  await expect.element(page.getByTestId('cal-item-todo-1')).toBeInViewport();
  // The list must come into view without pushing the tapped cell off the screen.
  await expect.element(cell).toBeInViewport({ ratio: 0.9 });
  const { left, top } = page.getByTestId('cal-day-2026-05-20').element().getBoundingClientRect();
  await dragFinger([left + 20, top + 20], [left + 20, top + 20], 700);
  // The address has no start time, since a cell of the month stands for a whole day.
  expect(opened).toEqual(['web /mini-apps/shoot-plans/new?date=2026-05-20']);
  // The day tapped earlier is still the selected one after the long press on the 20th.
  await expect.element(cell).toHaveAttribute('aria-pressed', 'true');
});

test('the heading of a week over New Year names both months, also on a narrow phone', async () => {
  await page.viewport(360, 780);
  // Registered before the expectations, so that the usual size returns for the next test even if
  // this one fails.
  onTestFinished(() => page.viewport(412, 860));
  // The week of 30 December 2026 runs from the 28th to 3 January, so the label needs two months
  // and two years.
  await showCalendar('week', undefined, '2026-12-30');
  await expect.element(label()).toHaveTextContent('2026年12月–2027年1月');
  const text = label().element();
  // A text wider than its box would be cut off; the two widths show that it fits.
  expect(text.scrollWidth).toBeLessThanOrEqual(text.clientWidth);
});

test('a new entry is for the day that was chosen', async () => {
  const { opened } = await showCalendar('month');
  await userEvent.click(page.getByTestId('cal-day-2026-05-12'));
  await userEvent.click(page.getByTestId('bk-fab'));
  await userEvent.click(page.getByTestId('bk-fab-convention'));
  // The form gets the chosen 12 May and not today, 1 May.
  expect(opened).toEqual(['/mini-apps/bookings/events/new?date=2026-05-12']);
});

test('a tap on a day brings its list into sight, clear of the button over it', async () => {
  const todos = (date: string, count: number) =>
    Array.from({ length: count }, (_, index) => ({ todo_id: `${date}-${index}`, title: '修图', date }));
  // Both days are in April but belong to the first week that the grid of May shows.
  await showCalendar('month', () => ({ todos: [...todos('2026-04-27', 30), ...todos('2026-04-28', 4)] }));
  const scroller = page.getByTestId('cal-page-month').element();
  const button = page.getByTestId('bk-fab').element().getBoundingClientRect();
  // A function, because the list moves while the page scrolls and has to be measured anew at each
  // poll.
  const list = () =>
    page
      .getByTestId(/^cal-daylist-/)
      .element()
      .getBoundingClientRect();
  const top = scroller.getBoundingClientRect().top;
  await userEvent.click(page.getByTestId('cal-day-2026-04-27'));
  // A list longer than the screen is scrolled to its top.
  await expect.poll(() => Math.round(list().top - top)).toBe(0);
  // Back to the top, so that the second tap does not profit from the first one's scrolling.
  scroller.scrollTop = 0;
  await userEvent.click(page.getByTestId('cal-day-2026-04-28'));
  await expect.poll(() => list().bottom <= button.top).toBe(true);
  // Four entries fit on the screen, so the page scrolls just far enough and does not bring the
  // list up to its top edge.
  expect(list().top).toBeGreaterThan(top);
});

test('the small month is left with back, and its days are reached with the arrow keys', async () => {
  await showCalendar('day');
  const day = (key: string) => page.getByTestId(`cal-mini-day-${key}`);
  // Asks the handlers from the newest to the oldest and stops at the first that returns true.
  // False means that no layer was there to close.
  const back = () => screenBackHandlers.toReversed().some((handler) => handler());
  const opener = page.getByTestId('cal-label');
  opener.element().focus();
  await userEvent.keyboard('{Enter}');
  await expect.element(day('2026-05-01')).toHaveFocus();
  expect(back()).toBe(true);
  // Closing the small month gives the focus back to the button that opened it, so the next Enter
  // opens it again.
  await expect.element(opener).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(day('2026-05-01')).toHaveFocus();
  // One row up is one week earlier: from 1 May to 24 April.
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(day('2026-04-24')).toHaveFocus();
  await userEvent.keyboard('{Enter}');
  await expect.element(label()).toHaveTextContent('4月24日 周五');
  // Choosing a day has closed the small month already, so nothing is left for the back button.
  expect(back()).toBe(false);
});

test('earlier days come in above without moving what is in sight', async () => {
  const todo = (date: string) => ({ todo_id: Number(date.replaceAll('-', '')), title: date, date });
  // One entry for each of 62 days from the requested start, enough to cover 28 February to 30
  // April.
  await showCalendar('list', (start) => ({
    todos: Array.from({ length: 62 }, (_, index) => todo(addDays(start, index))),
  }));
  const today = page.getByTestId('cal-list-day-2026-05-01');
  await expect.element(today).toBeVisible();
  const top = () => Math.round(today.element().getBoundingClientRect().top);
  const before = top();
  await userEvent.click(page.getByTestId('cal-list-past'));
  // Waits until the earlier days are in the page; measuring before that would prove nothing.
  await expect.element(page.getByTestId('cal-list-day-2026-04-30')).toBeInTheDocument();
  // A pixel of difference is allowed, as the positions are rounded.
  expect(Math.abs(top() - before)).toBeLessThan(2);
  // Days out of sight are drawn later, which must not move the list either.
  await expect.element(page.getByTestId('cal-item-todo-20260228')).toBeInTheDocument();
  expect(Math.abs(top() - before)).toBeLessThan(2);
});
