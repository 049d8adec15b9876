import { openGet, type Route } from '../core/area.ts';
import { regionTable } from './region-table.ts';

interface Region {
  readonly code: string;
  readonly name: string;
  readonly short: string;
  readonly parent_name: string;
  /** 1 for provinces and countries, 2 for cities. */
  readonly level: number;
}

interface City extends Region {
  readonly province: string;
  /** "hang zhou" */
  readonly sounds: string;
}

const overseas = 'overseas';
const provinces: Region[] = [];
const cities: City[] = [];

for (const line of regionTable.trim().split('\n')) {
  const [code = '', name = '', short = '', ...sounds] = line.replace(/^# /, '').split(' ');
  const province = provinces.at(-1);
  if (line.startsWith('#')) provinces.push({ code, name, short: '', parent_name: '', level: 1 });
  else if (province) {
    const parent_name = province.name === name ? '' : province.name;
    const level = province.code === overseas ? 1 : 2;
    cities.push({ code, name, short, parent_name, level, province: province.code, sounds: sounds.join(' ') });
  }
}

const shown = ({ code, name, short, parent_name, level }: Region): Region => ({
  code,
  name,
  short,
  parent_name,
  level,
});

export const regionByCode = (code: string): Region | undefined => {
  const city = cities.find((one) => one.code === code);
  return city && shown(city);
};

/** All cities, grouped by province; for places abroad the countries. */
export const citiesByProvince = (): { name: string; cities: readonly Region[] }[] =>
  provinces.map(({ code, name }) => ({ name, cities: cities.filter((one) => one.province === code) }));

/** Finds a region by its full or its short name, as users write it into orders and events. */
export const regionByName = (name: string): Region | undefined => {
  const city = cities.find((one) => one.name === name || one.short === name.replace(/市$/, ''));
  return city && shown(city);
};

/** The cities of the same province; abroad, where there are none, the region alone. */
export function provinceOf(code: string): string[] {
  const province = cities.find((one) => one.code === code)?.province;
  const all = cities.filter((one) => one.province === province && province !== overseas);
  return all.length > 0 ? all.map((one) => one.code) : [code];
}

/** Finds regions by the first characters of their name, its pinyin or the initials: 杭州, hangzhou, hz. */
export function findRegions(text: string): Region[] {
  const wanted = text.trim().toLowerCase().replaceAll(' ', '');
  if (!wanted) return [];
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

export const regionRoutes: readonly Route[] = [
  openGet('/api/regions', ({ query }) => {
    const parent = query.get('parent');
    const text = query.get('q');
    if (parent !== null) return { items: cities.filter((one) => one.province === parent).map(shown) };
    if (text !== null) return { items: findRegions(text) };
    return {
      provinces: provinces.filter((one) => one.code !== overseas),
      overseas: cities.filter((one) => one.province === overseas).map(shown),
    };
  }),
];
