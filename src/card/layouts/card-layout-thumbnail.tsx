/*
 * Builds a small card from plain boxes, coloured by the `miniature` of the layout's look.
 * `CardLayoutArt` falls back to it for a layout that has no drawing.
 */
import { cardLookOf } from '../model/card-look.ts';
import css from './card-layout-thumbnail.module.css';

/** A layout in miniature, in its own colours. */
export function CardLayoutThumbnail({ layout }: { layout: string }) {
  const { background, band, paper } = cardLookOf(layout).miniature;
  // The text colour is the background at 70% strength, for children that inherit it.
  return (
    <span
      class={css.card}
      style={{ background, color: `color-mix(in srgb, ${background} 70%, transparent)` }}
      data-testid={`card-home-thumb-${layout}`}
    >
      <i class={css.band} style={{ background: band }} />
      <span class={css.paper} style={{ background: paper }}>
        <i class={css.title} />
        <i class={css.strip} />
        <i class={css.strip} />
      </span>
    </span>
  );
}
