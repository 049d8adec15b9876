import type { CSSProperties } from 'preact';
import { jsonDoubleOrNull } from '../../values/json.ts';
import {
  type CardBackgroundLayer,
  cardBackgroundLayerColor,
  defaultGround,
  parseGradientStops,
} from '../model/card-background.ts';

/**
 * The CSS of a layer without a picture, `undefined` for an unknown type. It is made of parsed values, never
 * of the layer's own texts: those could load pictures from other sites.
 */
export function paintLayer(layer: CardBackgroundLayer): CSSProperties | undefined {
  if (layer.type === 'solid') return { background: cardBackgroundLayerColor(layer) ?? defaultGround };
  if (layer.type === 'linear') return gradientOf(layer);
  return layer.type === 'dots' ? dotsOf(layer) : undefined;
}

function gradientOf(layer: CardBackgroundLayer): CSSProperties | undefined {
  const stops = parseGradientStops(layer);
  // With less than two valid colours the layer is left out, though a browser would paint a single one.
  if (stops.length < 2) return undefined;
  const places = stops.map(
    ({ colour, position }) => `${colour} ${Math.min(Math.max(position, 0), 1) * 100}%`,
  );
  return { background: `linear-gradient(${jsonDoubleOrNull(layer.angle) ?? 180}deg, ${places.join(', ')})` };
}

function dotsOf(layer: CardBackgroundLayer): CSSProperties | undefined {
  const colour = cardBackgroundLayerColor(layer) ?? '#E6D3B3';
  const wanted = jsonDoubleOrNull(layer.spacing) ?? 16;
  const spacing = wanted > 2 ? wanted : 16;
  const radius = jsonDoubleOrNull(layer.radius) ?? 1.2;
  if (radius <= 0) return undefined;
  return {
    backgroundImage: `radial-gradient(circle, ${colour} ${radius - 0.2}px, transparent ${radius + 0.2}px)`,
    backgroundSize: `${spacing}px ${spacing}px`,
    // The first dots lie on the upper and left edges.
    backgroundPosition: `${-spacing / 2}px ${-spacing / 2}px`,
  };
}
