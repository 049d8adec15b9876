import { addDays } from '../../src/values/days.ts';

export interface Holiday {
  readonly kind: 'off' | 'work';
  readonly name: string;
}

/** Name, first and last day off, and the weekend days that are worked instead. */
type Break = readonly [name: string, first: string, last: string, worked?: readonly string[]];

/** From 2027 on only the days that the law names: the exchange of working days is announced each autumn. */
const breaks: Readonly<Record<string, readonly Break[]>> = {
  2025: [
    ['元旦', '01-01', '01-01'],
    ['春节', '01-28', '02-04', ['01-26', '02-08']],
    ['清明节', '04-04', '04-06'],
    ['劳动节', '05-01', '05-05', ['04-27']],
    ['端午节', '05-31', '06-02'],
    ['国庆节', '10-01', '10-08', ['09-28', '10-11']],
  ],
  2026: [
    ['元旦', '01-01', '01-03', ['01-04']],
    ['春节', '02-15', '02-23', ['02-14', '02-28']],
    ['清明节', '04-04', '04-06'],
    ['劳动节', '05-01', '05-05', ['05-09']],
    ['端午节', '06-19', '06-21'],
    ['中秋节', '09-25', '09-27'],
    ['国庆节', '10-01', '10-07', ['09-20', '10-10']],
  ],
  2027: lawful('02-05', '04-05', '06-09', '09-15'),
  2028: lawful('01-25', '04-04', '05-28', '10-03'),
  2029: lawful('02-12', '04-04', '06-16', '09-22'),
  2030: lawful('02-02', '04-05', '06-05', '09-12'),
};

function lawful(newYearsEve: string, qingming: string, duanwu: string, zhongqiu: string): Break[] {
  return [
    ['元旦', '01-01', '01-01'],
    ['春节', newYearsEve, addDays(`2001-${newYearsEve}`, 3).slice(5)],
    ['清明节', qingming, qingming],
    ['劳动节', '05-01', '05-02'],
    ['端午节', duanwu, duanwu],
    ['国庆节', '10-01', '10-03'],
    ['中秋节', zhongqiu, zhongqiu],
  ];
}

const holidays = new Map<string, Holiday>();
for (const [year, list] of Object.entries(breaks)) {
  for (const [name, first, last, worked = []] of list) {
    for (let day = `${year}-${first}`; day <= `${year}-${last}`; day = addDays(day, 1)) {
      holidays.set(day, { kind: 'off', name });
    }
    for (const day of worked) holidays.set(`${year}-${day}`, { kind: 'work', name });
  }
}

/** Days off and made-up working days from the first to the last day. */
export const holidaysBetween = (start: string, end: string): Record<string, Holiday> =>
  Object.fromEntries([...holidays].filter(([day]) => day >= start && day <= end));
