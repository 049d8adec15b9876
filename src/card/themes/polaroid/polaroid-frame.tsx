import type { ComponentChildren } from 'preact';
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';
import css from './polaroid-frame.module.css';

interface PolaroidFrameProps {
  /** In degrees, about the clip that holds it. */
  readonly tilt: number;
  readonly width: number;
  /** Fills the square that it is given. */
  readonly photo: ComponentChildren;
  readonly caption: string;
  readonly isCompact?: boolean;
}

/** An instant photo that hangs by a clip. */
export function PolaroidFrame({ tilt, width, photo, caption, isCompact = false }: PolaroidFrameProps) {
  const captionStyle = cardFontTextStyle('#2B2622', isCompact ? 10 : 17, {
    fonts: ['klee_one', 'lxgw_wenkai'],
    weight: 600,
  });
  return (
    <figure
      class={`${css.frame} ${isCompact ? css.compact : ''}`}
      style={{ width: `${width}px`, rotate: `${tilt}deg` }}
    >
      <div class={css.photo}>{photo}</div>
      <figcaption class={css.caption} style={captionStyle}>
        {caption}
      </figcaption>
      <i class={css.clip} />
    </figure>
  );
}
