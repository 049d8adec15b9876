import { asJsonMapList, jsonDoubleOrNull, textOrEmpty } from '../../src/values/json.ts';
import type { Json } from '../core/area.ts';

/** What texts on a background need to be readable. */
export interface Ground {
  /** The background is dark, so texts on it are light. */
  readonly isDark: boolean;
  /** The opacity, 0 to 1, of the veil over the background that keeps texts readable everywhere. */
  readonly veil: number;
}

/** The animated backgrounds that the app draws. The lights of `flow` are bright where they overlap. */
export const painted: Readonly<Record<string, Ground>> = {
  flow: { isDark: true, veil: 0.2 },
  stars: { isDark: true, veil: 0 },
};
/** For a film without a readable picture: it plays on a dark background, but may show anything. */
export const unknownFilm: Ground = { isDark: true, veil: 0.5 };

/** The colour over the background, with its opacity; empty when none is needed. */
export const veilOf = ({ isDark, veil }: Ground): string => {
  const alpha = Math.round(veil * 255);
  return alpha === 0 ? '' : `${isDark ? '#000000' : '#FFFFFF'}${alpha.toString(16).padStart(2, '0')}`;
};

/** Light texts are readable on greys up to `lightest`, dark ones from `darkest` on. */
const [lightest, darkest] = [115, 150];
/** Under a denser veil nothing would be left of the picture. */
const mostVeil = 0.6;

const meanOf = (greys: Uint8Array): number => greys.reduce((sum, grey) => sum + grey, 0) / greys.length;

/** Judges a background by the grey values of its pixels. */
export function groundOf(greys: Uint8Array, isDark = meanOf(greys) < darkest): Ground {
  const sorted = greys.toSorted();
  /** The grey at a share of all pixels. Extremes don't count: texts stay readable over small spots. */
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

/** Judges a gradient. The owner may have chosen the colour of the texts on it. */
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
