/*
 * Checks the rules by which one field of `OrderForm` fills another, without a page or a service.
 * `newForm` makes a form with fixed presets and a fixed clock, and `found` wraps fields as the
 * service would name them in a message. The order of changes inside a test matters, because the
 * form remembers whether money was typed by hand and what a matched preset replaced. Expected
 * amounts are texts in yuan, while presets and messages give cents.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../values/json.ts';
import { readFormOptions } from './form-options.ts';
import { OrderForm } from './order-form.ts';
import { type OrderFields, readMessage, readOrder } from './order-record.ts';

/**
 * Preset 1 comes to 99 yuan without a deposit. For preset 2, 30% of 299 is 89.70, which the tests
 * expect as a deposit of 90 and a balance of 209. Preset 3 names no number of photos.
 */
const options = readFormOptions({
  events: [{ event_id: 12, title: '漫展', start_date: '2026-05-01' }],
  presets: [
    { preset_id: 1, people: 1, photo_count: 1, price: 9900, deposit_ratio: 0, deliver_days: 3 },
    { preset_id: 2, people: 1, photo_count: 4, price: 29900, deposit_ratio: 30, deliver_days: 14 },
    { preset_id: 3, people: 2, price: 50 },
  ],
});

const found = (fields: JsonObject, ...missing: string[]) => readMessage({ fields, missing });

function newForm(fields: Partial<OrderFields> = {}, exists = false) {
  // Half past midnight at +08:00 is still 1 May in UTC, so a received date taken from the UTC day
  // would fail the test below.
  const form = new OrderForm({ now: () => Date.parse('2026-05-02T00:30:00+08:00') });
  form.options = options;
  form.load({ ...readOrder({}), ...fields }, { exists });
  // Gives total, deposit, balance and days of delivery, in this order, as they are at the time of
  // the call.
  const money = () => {
    const { price_total, deposit, balance, deliver_days } = form.all.value;
    return [price_total, deposit, balance, deliver_days];
  };
  return { form, money };
}

test('a preset follows people and photos, and goes again when it fits no longer', () => {
  const { form, money } = newForm();
  form.change('photo_count', '1');
  expect([...money(), form.presetId.value]).toEqual(['99', '', '99', '3', 1]);
  // No preset has 12 photos, so the match is undone: the amounts and days it filled are empty
  // again, and so is the chosen preset.
  form.change('photo_count', '12');
  expect([...money(), form.presetId.value]).toEqual(['', '', '', '', undefined]);
  form.change('photo_count', '4');
  expect(money()).toEqual(['299', '90', '209', '14']);
  // Typing the days makes them the user's own. When three people then fit no preset, the price is
  // taken back but the 7 stays.
  form.change('deliver_days', '7');
  form.change('people', 3);
  expect(money()).toEqual(['', '', '', '7']);
});

test('no preset touches money that was typed or chosen, nor that of a saved order', () => {
  const typed = newForm();
  typed.form.change('price_total', '500');
  typed.form.change('photo_count', '4');
  expect(typed.money()).toEqual(['500', '', '500', '']);

  const chosen = newForm();
  chosen.form.choosePreset(2);
  // A preset picked by hand leaves no match to undo, so its price outlasts a count that fits no
  // preset.
  chosen.form.change('photo_count', '9');
  expect(chosen.money()).toEqual(['299', '90', '209', '14']);

  const saved = newForm({ price_total: '80' }, true);
  saved.form.change('photo_count', '4');
  expect(saved.money()[0]).toBe('80');
  // Picking a preset outright lifts the protection that a saved order's amounts have against
  // automatic matches.
  saved.form.choosePreset(2);
  expect(saved.money()[0]).toBe('299');
});

test('a price that came with a preset is no debt where nothing is to be paid', () => {
  const matched = newForm();
  matched.form.change('photo_count', '4');
  // Terms 2 are unpaid: the amounts go, but the 14 days and the preset's id remain. That id lets
  // the price return when the terms are paid again.
  matched.form.change('coop', 2);
  expect(matched.money()).toEqual(['', '', '', '14']);
  // The match moves on to preset 1 even while unpaid, so only its 3 days show. Going back to terms
  // 1 then brings 99, not the earlier 299.
  matched.form.change('photo_count', '1');
  expect(matched.money()).toEqual(['', '', '', '3']);
  matched.form.change('coop', 1);
  expect(matched.money()).toEqual(['99', '', '99', '3']);

  const chosen = newForm();
  chosen.form.choosePreset(2);
  chosen.form.fillFromText(found({ coop: 2 }));
  expect(chosen.money()).toEqual(['', '', '', '14']);

  const typed = newForm();
  typed.form.change('price_total', '50');
  // A typed price counts as meant, so unpaid terms do not clear it.
  typed.form.change('coop', 2);
  expect(typed.money()).toEqual(['50', '', '50', '']);
});

test('the balance is what the deposit leaves, until it is typed itself', () => {
  const { form, money } = newForm();
  form.change('price_total', '1000');
  form.change('deposit', '200');
  expect(money()[2]).toBe('800');
  // A deposit of 200 exceeds the new price, and the balance stops at 0 instead of becoming -50.
  form.change('price_total', '150');
  expect(money()[2]).toBe('0');
  form.change('price_total', '15万');
  expect(money()[2]).toBe('0');
  // From here the balance is the user's own; a price of 400 would otherwise make it 200.
  form.change('balance', '30');
  form.change('price_total', '400');
  expect(money()[2]).toBe('30');
});

test('a restored draft keeps its money', () => {
  const { form, money } = newForm();
  // 500 less 100 would leave 400, so a balance of 300 must have been typed. It therefore stays
  // when the deposit changes, and the amounts keep preset 2 from matching at 4 photos.
  form.restore({ ...readOrder({}), price_total: '500', deposit: '100', balance: '300' });
  form.change('photo_count', '4');
  form.change('deposit', '50');
  expect(money()).toEqual(['500', '50', '300', '']);
});

test('a message fills only what it names', () => {
  const { form, money } = newForm({ date: '2026-05-01', client_cn: '小白', note: '三号馆' });
  form.change('price_total', '60');
  // The null date and the empty name do not overwrite what the form holds. The deposit of 2000
  // cents becomes 20, and as the message names no balance, it is worked out anew: 60 - 20 = 40.
  form.fillFromText(found({ date: null, client_cn: '', people: 2, deposit: 2000 }, 'date', 'character'));
  expect(form.all.value).toMatchObject({ date: '2026-05-01', client_cn: '小白', note: '三号馆', people: 2 });
  expect(money()).toEqual(['60', '20', '40', '']);
  // What the service calls `character` is marked on the field `character_text`; filling that field
  // removes its mark alone.
  expect([...form.missing.value]).toEqual(['date', 'character_text']);
  form.change('character_text', '甘雨');
  expect([...form.missing.value]).toEqual(['date']);
});

test('money of a message stays when a preset matches later', () => {
  const { form, money } = newForm();
  // A balance alone is enough to shut presets out, and it counts as typed: the later price of 50
  // leaves it at 20.
  form.fillFromText(found({ balance: 2000 }));
  form.change('photo_count', '4');
  form.change('price_total', '50');
  expect(money()).toEqual(['50', '', '20', '']);
});

test('a message with other numbers takes the price of the old ones along', () => {
  const { form, money } = newForm();
  form.change('photo_count', '4');
  // The 299 belonged to 4 photos. Since the message says 9, that match is undone before the
  // message is written over the form, although no new price was found.
  form.fillFromText(found({ photo_count: 9, client_cn: '小白' }, 'price_total'));
  expect([form.all.value.photo_count, ...money()]).toEqual(['9', '', '', '', '']);
});

const furina = {
  character_tag_id: 7,
  character_text: '芙宁娜',
  character_path: [{ tag_id: 7, name: '芙宁娜' }],
};

// Each row gives an action on the linked character, the tag expected after it and the length of
// its path. Names are compared without outer spaces, so ' 芙宁娜' keeps tag 7. A tag that comes
// without a path, such as 8, replaces the old one and empties the path.
test.each<[string, (form: OrderForm) => void, number | undefined, number]>([
  ['the same name', (form) => form.change('character_text', ' 芙宁娜'), 7, 1],
  ['another name', (form) => form.change('character_text', '芙宁'), undefined, 0],
  ['a message without a character', (form) => form.fillFromText(found({ people: 1 })), 7, 1],
  ['a message with the same name', (form) => form.fillFromText(found({ character_text: '芙宁娜' })), 7, 1],
  [
    'a message with another name',
    (form) => form.fillFromText(found({ character_text: '甘雨' })),
    undefined,
    0,
  ],
  ['a message with a tag', (form) => form.fillFromText(found({ character_tag_id: 8 })), 8, 0],
])('the tag after %s', (_, act, tag, steps) => {
  const { form } = newForm(furina);
  act(form);
  expect(form.all.value.character_tag_id).toBe(tag);
  expect(form.all.value.character_path).toHaveLength(steps);
});

test('a tag without a path is dropped when its name changes', () => {
  // With no path to give the tag's name, the earlier text stands in for it, so another name still
  // unlinks the tag.
  const { form } = newForm({ ...furina, character_path: [] });
  form.change('character_text', '甘雨');
  expect(form.all.value.character_tag_id).toBeUndefined();
});

test('fields that fill others', () => {
  const { form } = newForm({ status: 3 });
  form.change('needs_retouch', false);
  form.change('deposit_received', true);
  // The date is empty here and takes the event's first day. Once 3 May is typed, choosing the
  // event again leaves it alone.
  form.change('event_id', 12);
  expect(form.all.value).toMatchObject({ status: 2, deposit_received_on: '2026-05-02', date: '2026-05-01' });
  form.change('date', '2026-05-03');
  form.change('event_id', undefined);
  form.change('event_id', 12);
  form.change('deposit_received', false);
  expect(form.all.value).toMatchObject({ deposit_received_on: '', date: '2026-05-03' });
});

// The columns are the old start, the old end, the new start and the expected end. In the first row
// the half hour is kept: 14:00 gives 14:30. The end stays as it was where there is no length to
// keep, as with an empty time or an end before the start, and where 23:30 plus 30 minutes would
// reach midnight.
test.each([
  ['14:30', '15:00', '14:00', '14:30'],
  ['14:30', '15:00', '15:00', '15:30'],
  // The day would be over.
  ['22:30', '23:00', '23:30', '23:00'],
  ['14:30', '15:00', '', '15:00'],
  ['', '15:00', '14:00', '15:00'],
  ['15:00', '14:30', '14:00', '14:30'],
])('a shoot at %s–%s that begins at %j ends at %s', (start_time, end_time, next, end) => {
  const { form } = newForm({ start_time, end_time });
  form.change('start_time', next);
  expect(form.all.value).toMatchObject({ start_time: next, end_time: end });
});
