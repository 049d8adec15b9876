import css from './card-layout-art.module.css';
import { CardLayoutThumbnail } from './card-layout-thumbnail.tsx';
import { layoutDrawings } from './layout-drawings.tsx';

interface CardLayoutArtProps {
  readonly layout: string;
  /** `false` where the drawing lies on another background. */
  readonly hasGround?: boolean;
  /** The colour of its texts and lines; by default the layout's own. */
  readonly ink?: string;
}

/** A drawing of a layout; fills its box. */
export function CardLayoutArt({ layout, hasGround = true, ink }: CardLayoutArtProps) {
  const drawing = layoutDrawings.get(layout);
  if (!drawing) {
    // This version of the app has no drawing of the layout: its miniature fills the box instead.
    return (
      <svg class={css.art} viewBox="0 0 78 112" preserveAspectRatio="xMidYMid slice" aria-hidden="true">
        <foreignObject width={78} height={112}>
          <CardLayoutThumbnail layout={layout} />
        </foreignObject>
      </svg>
    );
  }
  return (
    <svg
      class={css.art}
      viewBox="0 0 100 80"
      preserveAspectRatio="xMidYMid slice"
      style={{ color: ink ?? drawing.inkColour }}
      aria-hidden="true"
      data-testid={`layout-art-${layout}`}
    >
      {hasGround && drawing.ground}
      {drawing.pieces}
      {drawing.ink}
    </svg>
  );
}
