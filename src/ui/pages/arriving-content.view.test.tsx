/*
 * Lets a card arrive in a scrolling form and compares where the buttons around it stand on the
 * screen before and after. Real time has to pass first, since the component doesn't scroll in its
 * first 500 ms.
 */
import { signal } from '@preact/signals';
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { dragFinger, showView } from '../test-view.ts';
import { ArrivingContent } from './arriving-content.tsx';
import { ScrollArea } from './scroll-area.tsx';

/** A form of 600 px height, over which a card of 100 px arrives; the screen shows it from `scrolled` on. */
async function showForm({ above = 100, scrolled = 0, wait = 600, spinner = 0 }) {
  const card = signal(false);
  const tapped = vi.fn();
  // Reads the signal in its own render, so a change redraws `ArrivingContent`, which then measures
  // its old place.
  const Card = () => (
    <ArrivingContent>
      {card.value ? (
        <button type="button" style={{ height: '100px', width: '100%' }} onClick={() => tapped('card')}>
          日照
        </button>
      ) : (
        <div style={{ height: `${spinner}px` }} />
      )}
    </ArrivingContent>
  );
  const place = showView(
    <ScrollArea testId="form">
      <button type="button" style={{ height: `${above}px`, width: '100%' }} onClick={() => tapped('日期')}>
        日期
      </button>
      <Card />
      <button type="button" style={{ height: '60px', width: '100%' }} onClick={() => tapped('开始')}>
        开始
      </button>
      <input aria-label="备注" />
      <div style={{ height: '900px' }} />
    </ScrollArea>,
  );
  place.style.cssText = 'position: fixed; inset: 0 0 auto; height: 600px; display: flex';
  const scroller = page.getByTestId('form').element();
  scroller.scrollTop = scrolled;
  await new Promise((done) => setTimeout(done, wait));
  const topOf = (name: string) => page.getByRole('button', { name }).element().getBoundingClientRect().top;
  // Layout effects run in the same pass that adds the button, so the scrolling is done once it is
  // found.
  const arrive = async () => {
    card.value = true;
    await expect.element(page.getByRole('button', { name: '日照' })).toBeInTheDocument();
  };
  return { tapped, topOf, arrive };
}

// The limit is 0.625 of 600 px, so 375 px. By default the place ends at 100 px and the page
// scrolls by the card's 100 px; with 500 px above, it doesn't scroll. Nor does it when a 50 px
// spinner gives way to the card.
test.each([
  ['a card that comes late leaves the fields below it in their place', {}, '开始'],
  ['also where the page was scrolled already', { scrolled: 50 }, '开始'],
  ['low on the screen it leaves those above it there', { above: 500 }, '日期'],
  ['above the screen it moves nothing', { scrolled: 120 }, '开始'],
  ['with the page itself it just comes', { wait: 0 }, '日期'],
  ['what a spinner has announced comes in its place', { spinner: 50 }, '日期'],
])('%s', async (_, form, steady) => {
  const { topOf, arrive } = await showForm(form);
  const before = topOf(steady);
  await arrive();
  expect(topOf(steady)).toBe(before);
});

test('a field that is typed into keeps its place, whatever comes above it', async () => {
  const { topOf, arrive } = await showForm({ spinner: 50 });
  // Focus is looked at before the spinner rule: the field follows the card, so the page scrolls by
  // the 50 px of growth.
  page.getByRole('textbox').element().focus();
  const before = topOf('开始');
  await arrive();
  expect(topOf('开始')).toBe(before);
});

test('a tap that was aimed before hits neither the card nor what it has moved', async () => {
  const { tapped, topOf, arrive } = await showForm({});
  const start = topOf('开始');
  await arrive();
  // The card now fills the first 100 px of the screen, where this tap lands. The button below it
  // starts at 100 px, outside the ignored area.
  await dragFinger([100, 50], [100, 50]);
  expect(tapped).not.toHaveBeenCalled();
  await dragFinger([100, start + 30], [100, start + 30]);
  await vi.waitFor(() => expect(tapped.mock.calls).toEqual([['开始']]));
  await page.getByRole('button', { name: '日照' }).click();
  expect(tapped).toHaveBeenLastCalledWith('card');
});
