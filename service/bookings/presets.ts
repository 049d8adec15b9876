/*
 * Serves the price presets of a user: listing, adding, changing, removing and importing them from
 * the user's card. What a request sends is checked by readPreset before it reaches the ledger,
 * while an import derives the fields from the names and prices on the card and skips what it can't
 * read. Prices are held in cents.
 */
import { peopleLabels } from '../../src/bookings/common/ledger-codes.ts';
import { depositOf } from '../../src/bookings/orders/price-preset.ts';
import { entriesOf } from '../cards/saved-card.ts';
import { badRequest, get, type Json, post, put, type Route, remove } from '../core/area.ts';
import { readCents, readCode, readOptional, readTrimmed, readWhole } from '../core/read-fields.ts';
import { counted } from '../core/said-times.ts';
import { textOf } from '../core/values.ts';
import type { Ledger, Ledgers } from './ledger.ts';
import { emptyPreset, type Preset, type PresetFields } from './ledger-records.ts';

/**
 * The deposit is worked out from price and ratio for each reply, so it follows every change of
 * either.
 */
export const describePreset = (preset: Preset): Json => ({
  ...preset,
  deposit: depositOf(preset.price, preset.deposit_ratio),
});

/**
 * The body is laid over the held fields, so what a request leaves out keeps its value. Only the
 * fields listed below are returned; other keys are dropped.
 */
function readPreset(held: PresetFields, body: Json): PresetFields {
  const given: Json = { ...held, ...body };
  const name = readTrimmed(given, 'name', '名称', 80);
  if (name === '') throw badRequest('请填写名称。');
  return {
    name,
    people: readCode(given, 'people', peopleLabels),
    photo_count: readWhole(given, 'photo_count', 0, 999_999, '张数不正确。'),
    price: readCents(given, 'price'),
    deposit_ratio: readWhole(given, 'deposit_ratio', 0, 100, '定金比例要在 0–100 之间。'),
    deliver_days: readOptional(given, 'deliver_days', () =>
      readWhole(given, 'deliver_days', 0, 3650, '交片天数要在 0–3650 之间。'),
    ),
  };
}

/** The one amount that a price names, as in "2小时300元" and "¥1，200 起"; nothing for "300-500" or "1.2k". */
function centsOfPrice(price: string): number | undefined {
  // NFKC turns a full-width comma into a plain one. It is then removed only as a thousands
  // separator: "1,200" becomes "1200", but "300,500" stays two amounts.
  const plain = price.normalize('NFKC').replace(/(?<!\d)(\d{1,2}),(?=\d{3}(?!\d))/g, '$1');
  const amounts = [...plain.replace(counted, ' ').matchAll(/\d+(?:\.\d+)?(\s*[kw千万百折%])?/gi)];
  const [amount, isShort] = amounts.length === 1 ? amounts[0]! : [];
  // Rounding is needed because 19.99 * 100 falls just short of 1999.
  return amount === undefined || isShort ? undefined : Math.round(Number(amount) * 100);
}

/** Reads a price of the card, such as "单人 4 张" for "¥120 起"; nothing when it names no plain amount. */
function presetOfPrice(name: string, text: string): PresetFields | undefined {
  const price = centsOfPrice(text);
  if (price === undefined) return undefined;
  // The first label found in the name decides; without one, the code is 1.
  const people = [...peopleLabels].find(([, label]) => name.includes(label));
  return {
    ...emptyPreset,
    name,
    price,
    people: people ? people[0] : 1,
    photo_count: Number(/(\d+)\s*张/.exec(name)?.[1] ?? 0),
  };
}

function importFromCard(ledger: Ledger): Json {
  const { presets } = ledger.data;
  const prices = entriesOf(ledger.card, 'price_list');
  let added = 0;
  for (const { item } of prices) {
    const name = textOf(item.name).trim();
    const fields = presetOfPrice(name, textOf(item.price));
    // A name that is already taken is skipped, so importing again neither doubles nor overwrites a
    // preset. It counts as skipped, like an unreadable price.
    if (!fields || presets.some((preset) => preset.name === name)) continue;
    ledger.presets.add(fields);
    added++;
  }
  return { presets: presets.map(describePreset), added, skipped: prices.length - added };
}

export const presetRoutes = (ledgers: Ledgers): Route[] => [
  get('/api/bookings/presets', (call) => ({
    presets: ledgers.of(call.userId).data.presets.map(describePreset),
  })),

  post('/api/bookings/presets', (call) => {
    ledgers.of(call.userId).presets.add(readPreset(emptyPreset, call.body));
    return {};
  }),

  post('/api/bookings/presets/import-card', (call) => importFromCard(ledgers.of(call.userId))),

  put('/api/bookings/presets/:id', (call) => {
    const { presets } = ledgers.of(call.userId);
    const preset = presets.get(call.params.id);
    // readPreset throws before the change is made, so a bad request leaves the preset as it was.
    presets.change(preset, readPreset(preset, call.body));
    return {};
  }),

  remove('/api/bookings/presets/:id', (call) => {
    ledgers.of(call.userId).presets.remove(call.params.id);
    return {};
  }),
];
