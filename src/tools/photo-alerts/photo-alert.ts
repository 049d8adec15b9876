import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIdOf,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';

/** News of something worth photographing. Days are "YYYY-MM-DD" texts. */
export interface PhotoAlert {
  readonly id: number;
  readonly title: string;
  /** Empty without a picture. */
  readonly imageUrl: string;
  readonly province: string;
  readonly cityName: string;
  readonly placeName: string;
  readonly startsOn: string;
  /** The best day; empty when no day is better than the others. */
  readonly peakOn: string;
  readonly endsOn: string;
  readonly body: string;
  readonly sourceNote: string;
  /** The link to the photo calendar on the alert's day; empty without one. */
  readonly calendarPath: string;
  readonly statusKey: string;
  readonly statusName: string;
  readonly typeName: string;
  readonly group: number;
}

export const readPhotoAlert = (json: JsonObject): PhotoAlert => ({
  id: jsonIdOf(json),
  title: textOrEmpty(json.title),
  imageUrl: textOrEmpty(json.image_url),
  province: textOrEmpty(json.province),
  cityName: textOrEmpty(json.city_name),
  placeName: textOrEmpty(json.place_name),
  startsOn: textOrEmpty(json.starts_on),
  peakOn: textOrEmpty(json.peak_on),
  endsOn: textOrEmpty(json.ends_on),
  body: textOrEmpty(json.body),
  sourceNote: textOrEmpty(json.source_note),
  calendarPath: textOrEmpty(json.calendar_url),
  statusKey: textOrEmpty(json.status_key),
  statusName: textOrEmpty(json.status_name),
  typeName: textOrEmpty(json.type_name),
  group: jsonIntOrNull(json.group) ?? 0,
});

interface Coded {
  readonly code: number;
  readonly name: string;
}

/** Types of alerts that belong together. */
export interface AlertGroup extends Coded {
  readonly types: readonly Coded[];
}

/** The choices that the service offers for a subscription, and its notices about them. */
export interface AlertOptions {
  readonly groups: readonly AlertGroup[];
  /** Distances around the chosen cities, in kilometres; 0 means the cities alone. */
  readonly radiusChoices: readonly number[];
  readonly maxCities: number;
  readonly subscriptionNotice: string;
  readonly feedNotice: string;
}

const usualMaxCities = 10;

const readCoded = (json: JsonObject): Coded => ({
  code: jsonIntOrNull(json.code) ?? 0,
  name: textOrEmpty(json.name),
});

const readWholeNumbers = (value: unknown): number[] =>
  Array.isArray(value) ? value.flatMap((item) => jsonIntOrNull(item) ?? []) : [];

export const readAlertOptions = (json: JsonObject): AlertOptions => ({
  groups: asJsonMapList(json.groups).map((group) => ({
    ...readCoded(group),
    types: asJsonMapList(group.types).map(readCoded),
  })),
  radiusChoices: readWholeNumbers(json.radius_choices),
  maxCities: jsonIntOrNull(json.max_cities) ?? usualMaxCities,
  subscriptionNotice: textOrEmpty(json.subscription_notice),
  feedNotice: textOrEmpty(json.feed_notice),
});

export interface AlertCity {
  readonly code: string;
  readonly name: string;
  readonly province: string;
}

/** What a user subscribes to. */
export interface AlertChoices {
  readonly cities: readonly AlertCity[];
  /** The chosen types of alerts; an empty set means all. */
  readonly types: ReadonlySet<number>;
  readonly radiusKm: number;
}

export interface AlertSubscription {
  readonly choices: AlertChoices;
  readonly options: AlertOptions;
}

export function readAlertSubscription(reply: JsonObject): AlertSubscription {
  const json = asJsonMap(reply.subscription);
  const cities = asJsonMapList(json.cities).map((city) => ({
    code: textOrEmpty(city.code),
    name: textOrEmpty(city.name),
    province: textOrEmpty(city.province),
  }));
  const types = new Set(readWholeNumbers(json.type_codes));
  return {
    choices: { cities, types, radiusKm: jsonIntOrNull(json.radius_km) ?? 0 },
    options: readAlertOptions(asJsonMap(reply.options)),
  };
}
