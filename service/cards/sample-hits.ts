import { addDays } from '../../src/values/days.ts';
import { mix } from '../works/mix.ts';
import type { Hit } from './visits.ts';

const days = 90;
const demo = 1001;
/** The visitors' user ids follow each other: the first one, and how many there are. */
const [firstVisitor, visitors] = [1201, 60];
/** Buttons of the demo card: its contact, its site and a text to copy. */
const buttons = [4, 5, 17];

/** Three months of visits to the demo account's card, more of them on some days than on others. */
export function sampleHits(today: string): Record<string, Hit[]> {
  const hits = Array.from({ length: days }, (_, age) => {
    const day = addDays(today, age - days);
    return Array.from({ length: Math.floor(14 * mix(day, 0) ** 2) }, (_, index): Hit[] => {
      const chance = mix(`${day} ${index}`, 1);
      const userId = firstVisitor + Math.floor(chance * visitors);
      const source = chance < 0.2 ? 'direct' : chance < 0.55 ? 'qr' : 'site';
      const view: Hit = { day, userId, event: 'view', block: 0, source };
      const block = buttons[Math.floor(mix(`${day} ${index}`, 2) * 9)];
      return block ? [view, { ...view, event: 'click', block }] : [view];
    }).flat();
  });
  return { [demo]: hits.flat() };
}
