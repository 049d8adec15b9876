import { getMoonIllumination, getMoonPosition, getPosition, getTimes } from 'suncalc';
import type { Position } from '../core/position.ts';

// Where sun, moon and Milky Way stand, by moments in milliseconds. Heights are those without air, as the
// usual bounds of twilight and golden hour mean them.

const radians = Math.PI / 180;
const second = 1000;
const minute = 60 * second;
const hour = 60 * minute;

/** The sun rises when its upper edge is seen: its middle is then that far below the horizon. */
export const horizon = -0.833;
const [liftAtHorizon, earthRadius, moonSize] = [0.567, 6378.14, 0.2725];

export interface Standing {
  readonly altitude: number;
  /** Clockwise from north. */
  readonly azimuth: number;
}

/** A time from one moment to another. */
export interface Span {
  readonly start: number;
  readonly end: number;
}

/**
 * Takes the refraction of the air off again, which suncalc has added. Below the horizon it adds as much as on
 * it.
 */
function withoutAir({ altitude, azimuth }: Standing): Standing {
  const seen = Math.max(altitude, 0.48);
  const lift = 1 / 60 / Math.tan((seen + 7.31 / (seen + 4.4)) * radians);
  return { altitude: altitude - lift, azimuth };
}

export const sunAt = (time: number, place: Position): Standing =>
  withoutAir(getPosition(new Date(time), ...place));

export const moonAt = (time: number, place: Position): Standing =>
  withoutAir(getMoonPosition(new Date(time), ...place));

/** Whether any part of the moon's disc is up. The disc is larger when the moon is near. */
export function isMoonUp(time: number, place: Position): boolean {
  const moon = getMoonPosition(new Date(time), ...place);
  const radius = (moonSize * Math.asin(earthRadius / moon.distance)) / radians;
  return withoutAir(moon).altitude > -liftAtHorizon - radius;
}

const core = { ascension: 266.42, declination: -29.01 * radians };
const year2000 = Date.UTC(2000, 0, 1, 12);

/** Where the bright middle of the Milky Way stands. */
export function milkyWayAt(time: number, [latitude, longitude]: Position): Standing {
  const turned = 280.46062 + (360.98564737 * (time - year2000)) / (24 * hour) + longitude - core.ascension;
  const [angle, north] = [(turned % 360) * radians, latitude * radians];
  const { sin, cos, tan, asin, atan2 } = Math;
  const height = sin(north) * sin(core.declination) + cos(north) * cos(core.declination) * cos(angle);
  const west = atan2(sin(angle), cos(angle) * sin(north) - tan(core.declination) * cos(north));
  return { altitude: asin(height) / radians, azimuth: (west / radians + 540) % 360 };
}

type Holds = (time: number) => boolean;

/** The moment at which `holds` changes, between two at which it differs. */
function changeBetween(holds: Holds, from: number, to: number): number {
  const before = holds(from);
  let [early, late] = [from, to];
  while (late - early > second) {
    const middle = (early + late) / 2;
    if (holds(middle) === before) early = middle;
    else late = middle;
  }
  return late;
}

const step = 10 * minute;

/** The spans between two moments in which `holds` is true; those under ten minutes may be missed. */
export function spansWhere(holds: Holds, from: number, to: number): Span[] {
  const spans: Span[] = [];
  let start = holds(from) ? from : undefined;
  for (let time = from; time < to; time += step) {
    const next = Math.min(time + step, to);
    if (holds(next) === (start !== undefined)) continue;
    const change = changeBetween(holds, time, next);
    if (start !== undefined) spans.push({ start, end: change });
    start = start === undefined ? change : undefined;
  }
  return start === undefined ? spans : [...spans, { start, end: to }];
}

/** The sun's way from one of its midnights to the next: up to noon, then down. */
export class SunDay {
  readonly place: Position;
  readonly noon: number;
  readonly start: number;
  readonly end: number;

  /** The one whose noon is nearest to the moment. */
  constructor(place: Position, near: number) {
    this.place = place;
    this.noon = getTimes(new Date(near), ...place).solarNoon.getTime();
    this.start = this.noon - 12 * hour;
    this.end = this.noon + 12 * hour;
  }

  /**
   * The span in which the sun stands higher than `altitude`. If it never sinks so low, the span reaches to
   * midnight.
   */
  above(altitude: number): Span | undefined {
    const holds: Holds = (time) => sunAt(time, this.place).altitude > altitude;
    if (!holds(this.noon)) return undefined;
    return {
      start: holds(this.start) ? this.start : changeBetween(holds, this.start, this.noon),
      end: holds(this.end) ? this.end : changeBetween(holds, this.noon, this.end),
    };
  }
}

const lit = (time: number): number => getMoonIllumination(new Date(time)).fraction;
const isWaxing = (time: number): boolean => lit(time + hour) > lit(time - hour);

export interface MoonPhase {
  /** The lit part of the moon's disc, from 0 to 1. */
  readonly lit: number;
  readonly isWaxing: boolean;
  readonly name: string;
}

/** How the moon looks in a day. The four quarters name the day on which they fall, and no other. */
export function moonPhase({ start, end }: Span): MoonPhase {
  const middle = (start + end) / 2;
  const look = { lit: lit(middle), isWaxing: isWaxing(middle) };
  const isMostlyLit = look.lit > 0.5;
  const name = (ofWaxing: string, ofWaning: string) => ({
    ...look,
    name: look.isWaxing ? ofWaxing : ofWaning,
  });
  if (isWaxing(start) !== isWaxing(end)) return { ...look, name: isMostlyLit ? '满月' : '新月' };
  if (lit(start) > 0.5 !== lit(end) > 0.5) return name('上弦月', '下弦月');
  return isMostlyLit ? name('盈凸月', '亏凸月') : name('蛾眉月', '残月');
}
