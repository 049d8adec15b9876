import zoneAt from '@photostructure/tz-lookup';
import { daysBetween } from '../../src/values/days.ts';
import type { Position } from '../core/position.ts';
import { isByChineseCity } from './city-positions.ts';

const minute = 60_000;

/** A moment as clocks show it, seen from one day. */
export interface ClockTime {
  readonly time: string;
  /** Below 0 on the day before, above 0 on the day after. */
  readonly day_offset: number;
}

/** The clocks of one time zone. */
export class ZoneClock {
  readonly #format: Intl.DateTimeFormat;

  constructor(zone: string) {
    this.#format = new Intl.DateTimeFormat('en-GB', { timeZone: zone, timeZoneName: 'longOffset' });
  }

  /** "+08:00": how far clocks are ahead of universal time. */
  aheadAt(time: number): string {
    return /[+-]\d\d:\d\d/.exec(this.#format.format(time))?.[0] ?? '+00:00';
  }

  #ahead(time: number): number {
    const ahead = this.aheadAt(time);
    const [hours = 0, minutes = 0] = ahead.slice(1).split(':').map(Number);
    return (ahead.startsWith('-') ? -1 : 1) * (hours * 60 + minutes) * minute;
  }

  /** When the clocks show that minute of the day. */
  moment(day: string, minutes: number): number {
    const shown = Date.parse(`${day}T00:00:00Z`) + minutes * minute;
    return shown - this.#ahead(shown - this.#ahead(shown));
  }

  dayAt(time: number): string {
    return new Date(time + this.#ahead(time)).toISOString().slice(0, 10);
  }

  /** To the nearest minute. */
  read(time: number, day: string): ClockTime {
    const whole = Math.round(time / minute) * minute;
    const shown = new Date(whole + this.#ahead(whole)).toISOString();
    return { time: shown.slice(11, 16), day_offset: daysBetween(day, shown.slice(0, 10)) };
  }
}

export const chinaClock = new ZoneClock('Asia/Shanghai');
const chinaZones = ['Shanghai', 'Urumqi', 'Hong_Kong', 'Macau', 'Taipei'].map((name) => `Asia/${name}`);

/** The clocks at a place. All of China goes by one time, whatever clocks people in the far west also keep. */
export function clockAt(position: Position): ZoneClock {
  // The package knows borders only roughly.
  if (isByChineseCity(position)) return chinaClock;
  const zone = zoneAt(...position);
  return chinaZones.includes(zone) ? chinaClock : new ZoneClock(zone);
}
