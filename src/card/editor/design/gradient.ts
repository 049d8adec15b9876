/*
 * Translates between the gradient in the service's page style and the form the editor works with.
 * Reading repairs a missing or odd angle and an empty list of colours, but leaves the colour texts
 * unchecked for whoever draws them.
 */
import {
  asJsonMap,
  asJsonMapList,
  type JsonObject,
  jsonDoubleOrNull,
  textOrEmpty,
} from '../../../values/json.ts';

export interface Gradient {
  /** In degrees, a multiple of 45. */
  readonly angle: number;
  /** The colours in their order, as the service writes them. */
  readonly colours: readonly string[];
}

const usual = ['#EEF2FF', '#FDF2F8'];

export function readGradient(pageStyle: JsonObject): Gradient {
  const { angle, stops } = asJsonMap(asJsonMap(pageStyle.background).gradient);
  const colours = asJsonMapList(stops).map(({ color }) => textOrEmpty(color));
  const degrees = typeof angle === 'number' ? (jsonDoubleOrNull(angle) ?? 180) : 180;
  // Snaps to the nearest eighth of a turn: 100 / 45 is about 2.2, which gives 90. JavaScript's `%`
  // keeps the sign, so the next line adds a full turn: -45 becomes 315, and 360 becomes 0.
  const eighth = Math.round(degrees / 45) * 45;
  return { angle: ((eighth % 360) + 360) % 360, colours: colours.length > 0 ? colours : usual };
}

/** The colours always stand at even distances. */
export const gradientChange = ({ angle, colours }: Gradient): JsonObject => ({
  page_style: {
    background: {
      type: 'gradient',
      gradient: {
        angle,
        stops: colours.map((color, place) => ({
          color,
          pos: colours.length === 1 ? 0 : Math.round((place * 100) / (colours.length - 1)),
        })),
      },
    },
  },
});
