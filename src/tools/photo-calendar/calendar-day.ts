import {
  asJsonMap,
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonDoubleOrNull,
  jsonIntOrNull,
  jsonToDouble,
  textOrEmpty,
} from '../../values/json.ts';

// The service computes sun and moon; these records hold its reply for one day at one place.

/** One moment, in the local time of the place. */
export interface CalendarTimePoint {
  readonly time: string;
  /** Below 0 the moment falls on the day before, above 0 on the day after. */
  readonly dayOffset: number;
  /** Degrees clockwise from north. */
  readonly azimuth: number | undefined;
  readonly direction: string;
}

export interface LightBand {
  readonly kind: 'golden' | 'blue';
  readonly period: string;
  readonly start: CalendarTimePoint;
  readonly end: CalendarTimePoint;
}

export interface CurveSample {
  /** Minutes since the midnight at which the day begins. */
  readonly minute: number;
  readonly time: string;
  readonly sunAltitude: number;
  readonly sunAzimuth: number;
  readonly sunDirection: string;
  readonly moonAltitude: number;
}

export type TwilightPhase = 'civil' | 'nautical' | 'astronomical';

export function readTimePoint(value: unknown): CalendarTimePoint | undefined {
  const json = asJsonMap(value);
  const time = textOrEmpty(json.time);
  if (!time) return undefined;
  return {
    time,
    dayOffset: jsonIntOrNull(json.day_offset) ?? 0,
    azimuth: typeof json.azimuth === 'number' ? json.azimuth : undefined,
    direction: textOrEmpty(json.direction),
  };
}

/** A period without its start or its end cannot be shown. */
export function readLightBands(kind: LightBand['kind'], value: unknown): LightBand[] {
  return asJsonMapList(value).flatMap((json) => {
    const start = readTimePoint(json.start);
    const end = readTimePoint(json.end);
    return start && end ? [{ kind, period: textOrEmpty(json.period), start, end }] : [];
  });
}

const readSample = (json: JsonObject): CurveSample => ({
  minute: Math.trunc(jsonDoubleOrNull(json.minute) ?? 0),
  time: textOrEmpty(json.time),
  sunAltitude: jsonToDouble(json.sun_altitude),
  sunAzimuth: jsonToDouble(json.sun_azimuth),
  sunDirection: textOrEmpty(json.sun_direction),
  moonAltitude: jsonToDouble(json.moon_altitude),
});

/** Sun, moon and Milky Way of one day at one place. */
export class CalendarDay {
  readonly location: JsonObject;
  readonly sun: JsonObject;
  readonly moon: JsonObject;
  readonly milkyWay: JsonObject;
  readonly notes: readonly string[];
  readonly curve: readonly CurveSample[];
  readonly #thresholds: JsonObject;

  constructor(json: JsonObject) {
    this.location = asJsonMap(json.location);
    this.sun = asJsonMap(json.sun);
    this.moon = asJsonMap(json.moon);
    this.milkyWay = asJsonMap(json.milky_way);
    this.notes = asStringList(json.notes);
    this.curve = asJsonMapList(json.curve).map(readSample);
    this.#thresholds = asJsonMap(json.thresholds);
  }

  get goldenBands(): LightBand[] {
    return readLightBands('golden', this.sun.golden);
  }

  get blueBands(): LightBand[] {
    return readLightBands('blue', this.sun.blue);
  }

  /** The golden and the blue hours by their start; when two begin together the blue one comes first. */
  get allBandsByStart(): LightBand[] {
    return [...this.blueBands, ...this.goldenBands].sort(
      (a, b) => minuteOfDay(a.start) - minuteOfDay(b.start),
    );
  }

  sunPoint(key: 'sunrise' | 'sunset' | 'noon'): CalendarTimePoint | undefined {
    return readTimePoint(this.sun[key]);
  }

  get noonAltitude(): number {
    return jsonToDouble(asJsonMap(this.sun.noon).altitude);
  }

  get dayLengthMinutes(): number | undefined {
    return jsonIntOrNull(this.sun.day_length_minutes);
  }

  /** The sun does not set. */
  get isPolarDay(): boolean {
    return this.sun.polar === 'day';
  }

  twilightPoint(phase: TwilightPhase, edge: 'dawn' | 'dusk'): CalendarTimePoint | undefined {
    return readTimePoint(asJsonMap(asJsonMap(this.sun.twilight)[phase])[edge]);
  }

  /** Sun altitudes that bound the golden and the blue hour. */
  threshold(key: 'golden_high' | 'golden_low' | 'blue_low'): number {
    return jsonToDouble(this.#thresholds[key]);
  }
}

export const readCalendarDay = (json: JsonObject): CalendarDay => new CalendarDay(json);

/** Minutes since the day's midnight: below 0 on the day before, 1440 and more on the day after. */
export function minuteOfDay({ time, dayOffset }: CalendarTimePoint): number {
  const [hours = 0, minutes = 0] = time.split(':').map((part) => jsonIntOrNull(part) ?? 0);
  return dayOffset * 1440 + hours * 60 + minutes;
}

/** The sample nearest to a minute, the earlier of two; nothing for an empty curve. */
export function pickNearestEntry(curve: readonly CurveSample[], minute: number): CurveSample | undefined {
  let best = curve[0];
  for (const sample of curve) {
    if (Math.abs(sample.minute - minute) < Math.abs(best!.minute - minute)) best = sample;
  }
  return best;
}

const usualStep = 15;

/** The minutes between two samples of the curve, which is the step of the time slider. */
export function sliderStepMinutes(curve: readonly CurveSample[]): number {
  const [first, second] = curve;
  return first && second && second.minute > first.minute ? second.minute - first.minute : usualStep;
}
