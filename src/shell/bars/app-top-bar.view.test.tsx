/*
 * Renders the bar for a signed-in user with 120 unread notifications, and checks both the
 * shortened number and where it ends.
 */
import { expect, test } from 'vitest';
import { showView } from '../../ui/test-view.ts';
import { AppTopBar } from './app-top-bar.tsx';

test('however many notifications are unread, their number ends within the screen', () => {
  const nothing = () => {};
  const place = showView(
    <AppTopBar
      isGuest={false}
      unreadCount={120}
      onMenu={nothing}
      onScan={nothing}
      onSignIn={nothing}
      onNotifications={nothing}
    />,
  );
  const number = place.querySelector('[data-testid="top-bell-count"]')!;
  const bar = place.querySelector('[data-testid="top-bar"]')!;
  expect(number.textContent).toBe('99+');
  // Needs real layout: if both boxes measured zero, this strict comparison would fail.
  expect(number.getBoundingClientRect().right).toBeLessThan(bar.getBoundingClientRect().right);
});
