import { signal } from '@preact/signals';
import { expect, test } from 'vitest';
import { showView } from '../../../ui/layers/show-view.ts';
import { CardPage } from '../../model/card-block.ts';
import { CardView } from '../../model/card-view.ts';
import { TicketPage } from './ticket-page.tsx';

test('a ticket is torn in two and comes back whole', () => {
  const card = new CardView({ layout: { key: 'ticket' }, owner: { display_name: '山岚' } });
  const tear = signal(0);
  const place = showView(
    <div style={{ display: 'flex', width: '402px', height: '874px' }}>
      <TicketPage card={card} page={new CardPage({ title: '价目' })} number={3} count={12} tear={tear} />
    </div>,
  );
  expect(place.textContent).toContain('No.03 / 12');
  const places = () =>
    ['body', 'stub'].map((piece) => {
      const { top, bottom } = place
        .querySelector(`[data-testid=card-ticket-${piece}]`)!
        .getBoundingClientRect();
      return [Math.round(top - place.getBoundingClientRect().top), Math.round(bottom - top)];
    });
  const whole = places();
  expect(whole).toEqual([
    [4, 718],
    [722, 122],
  ]);
  tear.value = 1;
  const [[pass, height], [stub]] = places() as [[number, number], [number]];
  expect(pass + height).toBeLessThan(0);
  expect(stub).toBeGreaterThan(874);
  tear.value = 0;
  expect(places()).toEqual(whole);
});
