import { asJsonMapList, jsonDoubleOrNull, textOrEmpty } from '../../src/values/json.ts';
import type { Json } from '../core/area.ts';

/** How what lies behind texts treats them. */
export interface Ground {
  /** They have to be light. */
  readonly isDark: boolean;
  /** How much it has to be covered, from 0 to 1, for them to be read everywhere on it. */
  readonly veil: number;
}

/** What the app paints itself. The lights of the first are bright where they lie over each other. */
export const painted: Readonly<Record<string, Ground>> = {
  flow: { isDark: true, veil: 0.2 },
  stars: { isDark: true, veil: 0 },
};
/** Its ground is dark; what plays on it may be anything. */
export const unknownFilm: Ground = { isDark: true, veil: 0.5 };

/** The colour to cover it with; empty when it needs none. */
export const veilOf = ({ isDark, veil }: Ground): string => {
  const alpha = Math.round(veil * 255);
  return alpha === 0 ? '' : `${isDark ? '#000000' : '#FFFFFF'}${alpha.toString(16).padStart(2, '0')}`;
};

/** Light texts are read on greys up to the first, dark ones from the second on. */
const [lightest, darkest] = [115, 150];
/** Under more nothing would be left of the picture. */
const mostVeil = 0.6;

const meanOf = (greys: Uint8Array): number => greys.reduce((sum, grey) => sum + grey, 0) / greys.length;

/** By the greys of its points. */
export function groundOf(greys: Uint8Array, isDark = meanOf(greys) < darkest): Ground {
  const sorted = greys.toSorted();
  /** A few spots are small enough to be read over. */
  const at = (share: number) => sorted[Math.floor((sorted.length - 1) * share)]!;
  const needed = isDark ? 1 - lightest / at(0.98) : 1 - (255 - darkest) / (255 - at(0.02));
  return { isDark, veil: Math.min(Math.max(needed, 0), mostVeil) };
}

function greyOf(colour: string): number {
  const [red = 255, green = 255, blue = 255] = (colour.match(/[\da-f]{2}/gi) ?? []).map((two) =>
    parseInt(two, 16),
  );
  return 0.3 * red + 0.59 * green + 0.11 * blue;
}

/** The same for a gradient, under texts of a colour that its owner may have chosen. */
export function groundOfGradient({ stops }: Json, textColour: string): Ground {
  const places = asJsonMapList(stops)
    .map(({ color, pos }) => ({ grey: greyOf(textOrEmpty(color)), at: jsonDoubleOrNull(pos) ?? 0 }))
    .sort((a, b) => a.at - b.at);
  const greys = Uint8Array.from({ length: 101 }, (_, at) => {
    const next = places.find((one) => one.at >= at) ?? places.at(-1);
    const before = places.findLast((one) => one.at <= at) ?? next;
    if (!next || !before) return 255;
    const way = next.at > before.at ? (at - before.at) / (next.at - before.at) : 0;
    return before.grey + (next.grey - before.grey) * way;
  });
  return textColour === '' ? groundOf(greys) : groundOf(greys, greyOf(textColour) > meanOf(greys));
}
