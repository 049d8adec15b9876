/*
 * Paints the ground behind a card: its layers go in order into one box that already has the
 * default ground. An image layer needs its address looked up first, so it goes through
 * `PictureLayer`; the others get their whole style from `paintLayer`.
 */
import { usePictureAddress } from '../../ui/pictures/images.tsx';
import { jsonDoubleOrNull, textOrEmpty } from '../../values/json.ts';
import { type CardBackgroundLayer, defaultGround } from '../model/card-background.ts';
import css from './card-background-layers.module.css';
import { paintLayer } from './paint-layer.ts';

/** A card's ground: its layers over each other, the first one lowest. */
export function CardBackgroundLayers({ layers }: { layers: readonly CardBackgroundLayer[] }) {
  return (
    <div class={css.ground} style={{ background: defaultGround }} aria-hidden="true">
      {layers.map((layer, index) =>
        layer.type === 'image' ? (
          <PictureLayer key={index} layer={layer} />
        ) : (
          <div key={index} class={css.layer} style={paintLayer(layer)} />
        ),
      )}
    </div>
  );
}

const sizes: Readonly<Record<string, string>> = { contain: 'contain', tile: 'auto' };

/**
 * A component of its own because of the hook: the number of image layers varies from card to card,
 * but a component must call the same hooks each time it's drawn.
 */
function PictureLayer({ layer }: { layer: CardBackgroundLayer }) {
  const address = usePictureAddress(textOrEmpty(layer.url));
  if (!address) return null;
  const { fit } = layer;
  // A place that gives no number becomes 50, the middle: x 20 without y ends as `20% 50%`. A 0
  // stays 0.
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
