/*
 * Lists provinces and their cities, finds cities by name or sound, and keeps the few cities that a
 * user is active in. The table is parsed once, when the module loads, into two arrays that the
 * lookups then read. Changes to a user's cities are limited within a sliding window, and both
 * settings routes answer with the same view of the choice and the changes left.
 */
import { badRequest, get, type Json, openGet, put, Refusal, type Route } from '../core/area.ts';
import { textsOf } from '../core/values.ts';
import type { Account } from './account.ts';
import type { AccountDesk } from './desk.ts';
import { regionTable } from './region-table.ts';

export interface Region {
  readonly code: string;
  readonly name: string;
  readonly short: string;
  readonly parent_name: string;
}

interface City extends Region {
  /**
   * The code of the province, by which the cities of one parent are found. It stays inside, as do
   * the sounds: shown() leaves both out of replies.
   */
  readonly province: string;
  /** "hang zhou" */
  readonly sounds: string;
}

const overseas = 'overseas';
const provinces: Region[] = [];
const cities: City[] = [];

// A line with "#" opens a province, and the lines up to the next one are its cities, so their
// order in the table matters. Cities above the first such line are skipped.
for (const line of regionTable.trim().split('\n')) {
  const [code = '', name = '', short = '', ...sounds] = line.replace(/^# /, '').split(' ');
  const province = provinces.at(-1);
  if (line.startsWith('#')) provinces.push({ code, name, short: '', parent_name: '' });
  else if (province) {
    // A city named like its province gets no parent name, or the same name would show twice.
    const parent_name = province.name === name ? '' : province.name;
    cities.push({ code, name, short, parent_name, province: province.code, sounds: sounds.join(' ') });
  }
}

const shown = ({ code, name, short, parent_name }: Region): Region => ({ code, name, short, parent_name });

const regionByCode = (code: string): Region | undefined => {
  const city = cities.find((one) => one.code === code);
  return city && shown(city);
};

/** By the first characters, the sounds or their first letters: 杭州, hangzhou, hz. */
function findRegions(text: string): Region[] {
  const wanted = text.trim().toLowerCase().replaceAll(' ', '');
  // Every string starts with the empty one, so without this line a blank search would match all
  // cities.
  if (!wanted) return [];
  // The lower the rank, the better the match, and 9 means none. The sounds "hang zhou" shrink to
  // the letters "hz", so "hz" and "hangz" both give 1. For "hu he hao te", "hh" is only the
  // beginning of "hhht" and gives 2. The name of the province comes last, with 3.
  const rank = ({ name, sounds, parent_name }: City) => {
    const letters = sounds.replace(/(\w)\w* ?/g, '$1');
    if (name.startsWith(wanted)) return 0;
    if (letters === wanted || sounds.replaceAll(' ', '').startsWith(wanted)) return 1;
    if (letters.startsWith(wanted) || name.includes(wanted)) return 2;
    return parent_name.startsWith(wanted) ? 3 : 9;
  };
  return cities
    .map((city) => ({ city, rank: rank(city) }))
    .filter((one) => one.rank < 9)
    .sort((a, b) => a.rank - b.rank)
    .slice(0, 20)
    .map(({ city }) => shown(city));
}

const mostCities = 3;
const editsAllowed = 3;
const editsWindow = 30 * 24 * 60 * 60_000;

function activeRegions(account: Account, now: number): Json {
  // New times are added at the end, so the first one left is the oldest. With changes on days 1, 5
  // and 20, the next is possible on day 31, when the first drops out of the window.
  const edits = account.regionEdits.filter((time) => time > now - editsWindow);
  const left = editsAllowed - edits.length;
  return {
    regions: account.regions.flatMap((code) => regionByCode(code) ?? []),
    public: account.regionsPublic,
    max: mostCities,
    edits_left: left,
    next_edit_at: left > 0 ? null : new Date(edits[0]! + editsWindow).toISOString(),
  };
}

function saveActiveRegions(account: Account, body: Json, now: number): void {
  const codes = [...new Set(textsOf(body.codes))];
  if (codes.length > mostCities) throw badRequest(`最多添加 ${mostCities} 个城市。`);
  if (codes.some((code) => !regionByCode(code))) throw badRequest('有城市不存在，请重新选择。');
  // The same cities in another order count as a change. If nothing differs, no edit is used up, so
  // the visibility can still be switched when none are left.
  if (codes.join() !== account.regions.join()) {
    const edits = account.regionEdits.filter((time) => time > now - editsWindow);
    if (edits.length >= editsAllowed) {
      throw new Refusal(409, 'region_edits_used', '30 天内的修改次数已用完。');
    }
    // Times outside the window are dropped here, so the list never holds more than three after a
    // change.
    account.regionEdits = [...edits, now];
    account.regions = codes;
  }
  account.regionsPublic = body.public === true;
}

export const regionRoutes = (desk: AccountDesk): Route[] => [
  openGet('/api/regions', ({ query }) => {
    const parent = query.get('parent');
    const text = query.get('q');
    // The parent wins if both parameters are given. An unknown one gives an empty list, not an
    // error.
    if (parent !== null) return { items: cities.filter((one) => one.province === parent).map(shown) };
    if (text !== null) return { items: findRegions(text) };
    return {
      provinces: provinces.filter((one) => one.code !== overseas),
      overseas: cities.filter((one) => one.province === overseas).map(shown),
    };
  }),

  get('/api/settings/active-regions', (call) => activeRegions(desk.of(call), desk.now)),

  put('/api/settings/active-regions', (call) => {
    const account = desk.of(call);
    saveActiveRegions(account, call.body, desk.now);
    return activeRegions(account, desk.now);
  }),
];
