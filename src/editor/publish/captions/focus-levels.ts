import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../../values/json.ts';

/** How much a text says of each aspect, by the aspect's code. */
export type FocusLevels = Readonly<Record<string, number>>;

export const readFocusLevels = (value: unknown): FocusLevels =>
  Object.fromEntries(
    Object.entries(asJsonMap(value)).map(([code, level]) => [code, jsonIntOrNull(level) ?? 1]),
  );

/** The user's levels, or the defaults. */
export function savedFocusLevels({ focus, default: usual }: JsonObject): FocusLevels {
  const own = readFocusLevels(focus);
  return Object.keys(own).length > 0 ? own : readFocusLevels(usual);
}

/** The first preset with these levels. */
export function matchingFocusPreset(config: JsonObject, levels: FocusLevels): JsonObject | undefined {
  const codes = asJsonMapList(config.aspects).map(({ code }) => textOrEmpty(code));
  return asJsonMapList(config.presets).find((preset) => {
    const wanted = readFocusLevels(preset.focus);
    return codes.every((code) => wanted[code] === levels[code]);
  });
}
