import { compassPointName } from '../../src/tools/photo-calendar/calendar-texts.ts';
import { formatClockMinutes } from '../../src/values/hours.ts';
import {
  horizon,
  isMoonUp,
  type MoonPhase,
  milkyWayAt,
  moonAt,
  moonPhase,
  type Span,
  type Standing,
  SunDay,
  spansWhere,
  sunAt,
} from './sky.ts';
import type { Spot } from './spots.ts';
import { chinaClock } from './zone-clock.ts';

const minute = 60_000;

/** Heights of the sun between which the golden and, below it, the blue hour lies. */
export const thresholds = { golden_high: 6, golden_low: -4, blue_low: -6 };

const twilights = { civil: -6, nautical: -12, astronomical: -18 };

/** So high the bright part of the Milky Way must stand to be photographed. */
const coreHeight = 10;

const curveStep = 15;
const minutesOfDay = 1440;

const rounded = (degrees: number, digits = 1) => Number(degrees.toFixed(digits));
const bearing = (azimuth: number) => rounded(azimuth) % 360;

/** The sky over a spot on one day. All times that the service tells of come from here. */
export class DaySky {
  readonly spot: Spot;
  readonly date: string;
  readonly #sun: SunDay;

  constructor(spot: Spot, date: string) {
    this.spot = spot;
    this.date = date;
    this.#sun = new SunDay(spot.position, this.moment(minutesOfDay / 2));
  }

  /** When the clocks there show that minute of the day. */
  moment(minutes: number): number {
    return this.spot.clock.moment(this.date, minutes);
  }

  #time(moment: number) {
    return this.spot.clock.read(moment, this.date);
  }

  #point(moment: number, standingAt: (time: number, place: Spot['position']) => Standing) {
    const azimuth = bearing(standingAt(moment, this.spot.position).azimuth);
    return { ...this.#time(moment), azimuth, direction: compassPointName(azimuth) };
  }

  /** When the sun passes that height, up and down; nothing where it doesn't. */
  #passes(altitude: number) {
    const span = this.#sun.above(altitude);
    return {
      up: span && span.start > this.#sun.start ? this.#point(span.start, sunAt) : null,
      down: span && span.end < this.#sun.end ? this.#point(span.end, sunAt) : null,
    };
  }

  /**
   * When the sun's altitude is between the two: once in the morning and once in the evening, or in one
   * stretch around noon.
   */
  #bands(low: number, high: number) {
    const whole = this.#sun.above(low);
    if (!whole) return [];
    const inner = this.#sun.above(high);
    const band = (period: string, start: number, end: number) => ({
      period,
      start: this.#point(start, sunAt),
      end: this.#point(end, sunAt),
    });
    if (!inner) return [band('midday', whole.start, whole.end)];
    return [
      ...(whole.start < inner.start ? [band('morning', whole.start, inner.start)] : []),
      ...(inner.end < whole.end ? [band('evening', inner.end, whole.end)] : []),
    ];
  }

  /** Notes that clients show with the times. */
  get notes(): string[] {
    const { clock } = this.spot;
    return clock === chinaClock ? [] : [`时间都是当地时间（UTC${clock.aheadAt(this.#sun.noon)}）。`];
  }

  /** Sunrise, sunset, and the golden and blue hours. */
  get light() {
    const { up, down } = this.#passes(horizon);
    const { golden_high, golden_low, blue_low } = thresholds;
    return {
      sunrise: up,
      sunset: down,
      golden: this.#bands(golden_low, golden_high),
      blue: this.#bands(blue_low, golden_low),
    };
  }

  get sun() {
    const { noon } = this.#sun;
    const day = this.#sun.above(horizon);
    const light = this.light;
    const isPolar = !light.sunrise && !light.sunset;
    const phases = Object.entries(twilights).map(([phase, altitude]) => {
      const { up, down } = this.#passes(altitude);
      return [phase, { dawn: up, dusk: down }];
    });
    return {
      ...light,
      noon: { ...this.#point(noon, sunAt), altitude: rounded(sunAt(noon, this.spot.position).altitude, 2) },
      day_length_minutes: day ? Math.round((day.end - day.start) / minute) : 0,
      polar: isPolar ? (day ? 'day' : 'night') : '',
      twilight: Object.fromEntries(phases),
    };
  }

  get #wholeDay(): Span {
    return { start: this.moment(0), end: this.moment(minutesOfDay) };
  }

  get phase(): MoonPhase {
    return moonPhase(this.#wholeDay);
  }

  get moon() {
    const day = this.#wholeDay;
    const spans = spansWhere((time) => isMoonUp(time, this.spot.position), day.start, day.end);
    const rise = spans.find(({ start }) => start > day.start);
    const set = spans.find(({ end }) => end < day.end);
    const phase = this.phase;
    return {
      rise: rise ? this.#point(rise.start, moonAt) : null,
      set: set ? this.#point(set.end, moonAt) : null,
      illumination: rounded(phase.lit * 100),
      waxing: phase.isWaxing,
      phase_name: phase.name,
    };
  }

  /** When the Milky Way can be seen in the night that follows the day. */
  get milkyWay() {
    const place = this.spot.position;
    const isDark = (time: number) =>
      sunAt(time, place).altitude < twilights.astronomical && !isMoonUp(time, place);
    const isCoreUp = (time: number) => milkyWayAt(time, place).altitude >= coreHeight;
    const noon = this.#sun.noon;
    const dark = spansWhere(isDark, noon, noon + minutesOfDay * minute);
    const core = dark.flatMap(({ start, end }) => spansWhere(isCoreUp, start, end));
    const times = ({ start, end }: Span) => ({ start: this.#time(start), end: this.#time(end) });
    return {
      core: core.map((span) => {
        const best = highestIn(span, place);
        const direction = compassPointName(best.azimuth);
        return { ...times(span), max_altitude: Math.round(best.altitude), direction };
      }),
      dark: dark.map(times),
      note: `按银心高出地平线 ${coreHeight}° 以上估算，云、灯光和山以现场为准。`,
    };
  }

  /** Where the sun stands at a moment. */
  sunStanding(moment: number) {
    const { altitude, azimuth } = sunAt(moment, this.spot.position);
    return {
      altitude: rounded(altitude, 2),
      azimuth: bearing(azimuth),
      direction: compassPointName(azimuth),
    };
  }

  /** Sun and moon from midnight to midnight. */
  get curve() {
    return Array.from({ length: minutesOfDay / curveStep + 1 }, (_, index) => {
      const moment = this.moment(index * curveStep);
      const sun = this.sunStanding(moment);
      return {
        minute: index * curveStep,
        time: formatClockMinutes(index * curveStep),
        sun_altitude: sun.altitude,
        sun_azimuth: sun.azimuth,
        sun_direction: sun.direction,
        moon_altitude: rounded(moonAt(moment, this.spot.position).altitude, 2),
      };
    });
  }
}

/** The Milky Way's highest position in that time, found among twenty samples. */
function highestIn({ start, end }: Span, place: Spot['position']): Standing {
  const seen = Array.from({ length: 21 }, (_, index) =>
    milkyWayAt(start + ((end - start) * index) / 20, place),
  );
  return seen.reduce((best, one) => (one.altitude > best.altitude ? one : best));
}
