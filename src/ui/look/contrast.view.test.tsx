/*
 * Draws rows and a calendar with greyed parts, then compares the computed colour of each text with
 * the ground behind it. Disabled controls are left out.
 */
import { expect, test } from 'vitest';
import { MonthCalendar } from '../inputs/month-calendar.tsx';
import { SettingsNavRow, SettingsRow } from '../pages/settings-rows.tsx';
import { showView } from '../test-view.ts';
import { icons } from './icons.tsx';

const channels = (colour: string) => (colour.match(/[\d.]+/g) ?? []).map(Number);

/** How light a colour is for the eye, from 0 to 1. */
function luminance(colour: string): number {
  // A fourth number, the alpha, is dropped here.
  const [red, green, blue] = channels(colour).map((value) => {
    const part = value / 255;
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
  });
  return 0.2126 * red! + 0.7152 * green! + 0.0722 * blue!;
}

function groundOf(element: Element | null): string {
  if (!element) return 'rgb(255, 255, 255)';
  const { backgroundColor } = getComputedStyle(element);
  // `rgb()` has no fourth number, so it counts as a ground; `rgba(0, 0, 0, 0)` passes the question
  // on to the parent, and white stands behind the root.
  return channels(backgroundColor)[3] === 0 ? groundOf(element.parentElement) : backgroundColor;
}

function contrastOf(text: Element): number {
  // Black on white gives 1.05 / 0.05 = 21.
  const lights = [getComputedStyle(text).color, groundOf(text)].map((colour) => luminance(colour) + 0.05);
  return Math.max(...lights) / Math.min(...lights);
}

test('also what is greyed can be read', () => {
  const day = '2026-05-01';
  const view = showView(
    <>
      <SettingsRow title="主页封面" value="最近的作品" comingSoon />
      <SettingsRow title="昵称" value="未设置" strongValue placeholderValue />
      <SettingsNavRow icon={icons.gear} title="语言" value="中文" onTap={() => {}} />
      <MonthCalendar day={day} today={day} first={day} last="2026-05-31" onPick={() => {}} />
    </>,
  );
  // Only elements with a text node of their own, so that wrappers are not measured.
  const texts = [...view.querySelectorAll('*')].filter(
    (element) =>
      [...element.childNodes].some((node) => node.nodeType === Node.TEXT_NODE) &&
      !element.matches(':disabled'),
  );
  // Without this, a selection that found nothing would pass the next check.
  expect(texts.length).toBeGreaterThan(40);
  expect(texts.filter((text) => contrastOf(text) < 4.5).map((text) => text.textContent)).toEqual([]);
});
