import { parseHexColor } from '../../ui/look/colours.ts';
import { asJsonMapList, type JsonObject, jsonDoubleOrNull, textOrEmpty } from '../../values/json.ts';

/** One layer of a card's ground: a colour, a gradient, dots or a picture. */
export type CardBackgroundLayer = JsonObject;

export interface GradientStop {
  readonly colour: string;
  /** 0 to 1 along the gradient. Some cards name a place before or beyond it. */
  readonly position: number;
}

export const cardBackgroundLayerColor = (layer: CardBackgroundLayer): string | undefined =>
  parseHexColor(textOrEmpty(layer.color));

/** Stops without a colour are left out. */
export const parseGradientStops = (layer: CardBackgroundLayer): GradientStop[] =>
  asJsonMapList(layer.stops).flatMap(({ color, pos }) => {
    const colour = parseHexColor(textOrEmpty(color));
    return colour ? [{ colour, position: (jsonDoubleOrNull(pos) ?? 0) / 100 }] : [];
  });

/** Under a card without a ground of its own. */
export const defaultGround = '#EEF2FF';

/** One plain colour for the screen behind the card: that of the first layer that has one. */
export function cardBaseColor(layers: readonly CardBackgroundLayer[]): string {
  for (const layer of layers) {
    const colour =
      layer.type === 'solid'
        ? cardBackgroundLayerColor(layer)
        : layer.type === 'linear'
          ? parseGradientStops(layer)[0]?.colour
          : undefined;
    if (colour) return colour;
  }
  return defaultGround;
}
