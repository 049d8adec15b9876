import type { CSSProperties } from 'preact';
import { jsonDoubleOrNull, textOrEmpty } from '../../net/json.ts';
import { usePictureAddress } from '../../ui/pictures/images.tsx';
import {
  type CardBackgroundLayer,
  cardBackgroundLayerColor,
  defaultGround,
  parseGradientStops,
} from '../model/card-background.ts';
import css from './card-background-layers.module.css';

/** A card's ground: its layers over each other, the first one lowest. */
export function CardBackgroundLayers({ layers }: { layers: readonly CardBackgroundLayer[] }) {
  return (
    <div class={css.ground} style={{ background: defaultGround }} aria-hidden="true">
      {layers.map((layer, index) =>
        layer.type === 'image' ? (
          <PictureLayer key={index} layer={layer} />
        ) : (
          <div key={index} class={css.layer} style={paintOf(layer)} />
        ),
      )}
    </div>
  );
}

/**
 * How a layer is painted: made of what was read from it, never of its own texts, which could load pictures from
 * elsewhere. Nothing for a kind that is unknown.
 */
export function paintOf(layer: CardBackgroundLayer): CSSProperties | undefined {
  if (layer.type === 'solid') return { background: cardBackgroundLayerColor(layer) ?? defaultGround };
  if (layer.type === 'linear') return gradientOf(layer);
  return layer.type === 'dots' ? dotsOf(layer) : undefined;
}

function gradientOf(layer: CardBackgroundLayer): CSSProperties | undefined {
  const stops = parseGradientStops(layer);
  // The browser would paint a single one.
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

const sizes: Readonly<Record<string, string>> = { contain: 'contain', tile: 'auto' };

function PictureLayer({ layer }: { layer: CardBackgroundLayer }) {
  const address = usePictureAddress(textOrEmpty(layer.url));
  if (!address) return null;
  const { fit } = layer;
  const [x, y] = [layer.x, layer.y].map((place) => jsonDoubleOrNull(place) ?? 50);
  return (
    <div
      class={css.layer}
      style={{
        backgroundImage: `url(${JSON.stringify(address)})`,
        backgroundSize: sizes[textOrEmpty(fit)] ?? 'cover',
        backgroundPosition: `${x}% ${y}%`,
        backgroundRepeat: fit === 'tile' ? 'repeat' : 'no-repeat',
      }}
    />
  );
}
