/*
 * Checks the ticket page from outside, by the boxes of its two pieces and by its text. One test
 * drives the tear signal forth and back, the other shows a page with editor hooks and reads the
 * wrapped blocks.
 */
import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { showView } from '../../../ui/test-view.ts';
import { CardPage } from '../../model/card-block.ts';
import { CardView } from '../../model/card-view.ts';
import type { CardEditorHooks } from '../../view/card-editor-hooks.ts';
import { TicketPage } from './ticket-page.tsx';

test('a ticket is torn in two and comes back whole', () => {
  const card = new CardView({ layout: { key: 'ticket' }, owner: { display_name: '山岚' } });
  // The test draws the page once and then only sets this signal; the styles change during the
  // assignment, so the boxes can be measured right after it.
  const tear = signal(0);
  const place = showView(
    <div style={{ display: 'flex', width: '402px', height: '874px' }}>
      <TicketPage card={card} page={new CardPage({ title: '价目' })} number={3} count={12} tear={tear} />
    </div>,
  );
  expect(place.textContent).toContain('No.03 / 12');
  // For each piece, its top within the place and its height.
  const places = () =>
    ['body', 'stub'].map((piece) => {
      const { top, bottom } = place
        .querySelector(`[data-testid=card-ticket-${piece}]`)!
        .getBoundingClientRect();
      return [Math.round(top - place.getBoundingClientRect().top), Math.round(bottom - top)];
    });
  const whole = places();
  // The stub begins where the pass ends: 4 + 718 = 722.
  expect(whole).toEqual([
    [4, 718],
    [722, 122],
  ]);
  tear.value = 1;
  const [[pass, height], [stub]] = places() as [[number, number], [number]];
  // Fully torn, the pass has left over the upper edge and the stub under the lower one, at 874.
  expect(pass + height).toBeLessThan(0);
  expect(stub).toBeGreaterThan(874);
  tear.value = 0;
  expect(places()).toEqual(whole);
});

test('in the editor the heading of a page can be tapped as every block can, and stands there once', () => {
  const card = new CardView({
    layout: { key: 'ticket' },
    owner: { display_name: '山岚' },
    blocks: [
      { id: 1, type: 'section', config: { title: '价目' } },
      { id: 2, type: 'price_list', config: { items: [{ name: '单人', price: '¥300' }] } },
    ],
  });
  const page = new CardPage({ items: [{ id: '1' }, { id: '2' }] });
  const editor: CardEditorHooks = {
    // Wraps each block in a section named after its id, so the rows below show which blocks went
    // through the hook.
    wrapBlock: ({ id }, view) => <section aria-label={`${id}`}>{view}</section>,
    trailing: null,
  };
  const place = showView(<TicketPage card={card} page={page} number={2} count={2} editor={editor} />);
  const rows = [...place.querySelectorAll('section')].map((row) => [row.ariaLabel, row.textContent]);
  expect(rows).toEqual([
    ['1', '价目'],
    ['2', '单人¥300'],
  ]);
  // Splitting gives two pieces only if the heading occurs exactly once.
  expect(place.textContent.split('价目')).toHaveLength(2);
});
