import {
  asJsonMap,
  asJsonMapList,
  isJsonObject,
  type JsonObject,
  jsonDoubleOrNull,
  jsonToDouble,
  textOrEmpty,
} from '../../values/json.ts';

/** The service leaves out what it doesn't know, or sends an empty object. */
const ifKnown = <T>(value: unknown, read: (json: JsonObject) => T): T | undefined =>
  isJsonObject(value) && Object.keys(value).length > 0 ? read(value) : undefined;

/** The weather of an hour or a day. */
export const readForecast = (json: JsonObject) => ({
  isHourly: json.kind === 'hourly',
  text: textOrEmpty(json.text),
  temperature: jsonDoubleOrNull(json.temp),
  lowest: jsonDoubleOrNull(json.temp_min),
  highest: jsonDoubleOrNull(json.temp_max),
  /** How likely it is, in percent. */
  rain: jsonDoubleOrNull(json.pop),
  clouds: jsonDoubleOrNull(json.cloud),
  windDirection: textOrEmpty(json.wind_dir),
  windScale: textOrEmpty(json.wind_scale),
});
export type Forecast = Readonly<ReturnType<typeof readForecast>>;

const readWeather = (json: JsonObject) => ({
  isShown: json.shown === true,
  forecast: json.status === 'ok' ? ifKnown(json.entry, readForecast) : undefined,
  /** Why there is no forecast. */
  message: textOrEmpty(json.message),
  /** The day is so far off that the forecast is only a trend. */
  isTrend: json.trend === true,
  trendLabel: textOrEmpty(json.trend_label),
  trendNote: textOrEmpty(json.trend_note),
  source: textOrEmpty(json.source),
});
export type Weather = Readonly<ReturnType<typeof readWeather>>;

/** A direction and a height, in degrees. */
export const readSunPosition = (json: JsonObject) => ({
  direction: textOrEmpty(json.direction),
  azimuth: jsonToDouble(json.azimuth),
  altitude: jsonToDouble(json.altitude),
});
export type SunPosition = Readonly<ReturnType<typeof readSunPosition>>;

const readHours = (json: JsonObject) => ({ start: textOrEmpty(json.start), end: textOrEmpty(json.end) });

const readSun = (json: JsonObject) => ({
  ...readSunPosition(json),
  headline: textOrEmpty(json.headline),
  /** The sun's position when the shoot ends. */
  end: ifKnown(json.end, readSunPosition),
  sunrise: textOrEmpty(json.sunrise),
  sunset: textOrEmpty(json.sunset),
  blueHour: ifKnown(json.blue, readHours),
  phaseNote: textOrEmpty(json.phase_note),
});
export type Sun = Readonly<ReturnType<typeof readSun>>;

/** How warm daylight is, in Kelvin. */
const readLight = (json: JsonObject) => ({
  kelvin: textOrEmpty(json.kelvin),
  low: textOrEmpty(json.low),
  high: textOrEmpty(json.high),
  note: textOrEmpty(json.note),
});
export type Light = Readonly<ReturnType<typeof readLight>>;

/** Weather, sun and light on the day of a shoot. */
export const readConditions = (reply: JsonObject) => ({
  weather: readWeather(asJsonMap(reply.weather)),
  sun: ifKnown(reply.sun, readSun),
  light: ifKnown(reply.light, readLight),
  hours: readHours(asJsonMap(reply.slot)),
  studioTip: textOrEmpty(reply.studio_tip),
  notes: Array.isArray(reply.notes) ? reply.notes.map(textOrEmpty) : [],
  advice: asJsonMapList(reply.advice).map(({ text }) => textOrEmpty(text)),
  canPolish: asJsonMap(reply.features).polish === true,
});
export type Conditions = Readonly<ReturnType<typeof readConditions>>;
