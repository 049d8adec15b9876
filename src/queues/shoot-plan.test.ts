/*
 * Checks that plan fields survive odd input, are written in a fixed shape and are compared by
 * content.
 */
import { expect, test } from 'vitest';
import { readPlanFields, shootPlanSignature, writePlanFields } from './shoot-plan.ts';

test('a plan is read from whatever the service sends, and says the same under another place name', () => {
  const place = { place_id: 7, name: '滨江', pending: 'yes', city_code: '3101', extra: 1 };
  const fields = readPlanFields({
    place,
    props: [{ text: 5, done: 1 }, 'x'],
    notes: ' 早到 ',
    costume: null,
  });
  // Only a literal `true` counts, so 'yes' and 1 become false. The prop 'x' is no map and drops
  // out, and the unknown key `extra` isn't written.
  expect(writePlanFields(fields)).toEqual({
    shoot_date: '',
    place: { place_id: 7, name: '滨江', pending: false, city_code: '3101' },
    character: '',
    costume: '',
    props: [{ text: '5', done: false }],
    notes: '早到',
  });
  const renamed = readPlanFields({ ...writePlanFields(fields), place: { ...place, name: '江边' } });
  // The signature holds only the place's id, here 7 under both names; without a place it holds
  // null and differs.
  expect(shootPlanSignature(renamed)).toBe(shootPlanSignature(fields));
  expect(shootPlanSignature({ ...fields, place: null })).not.toBe(shootPlanSignature(fields));
});
