import type { ComponentChildren } from 'preact';
import { cardFontTextStyle } from '../../../ui/look/text-styles.ts';
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { type IntroMotion, useIntroMotion } from '../../intro/intro-clock.tsx';
import css from './polaroid-frame.module.css';

interface PolaroidFrameProps {
  /** In degrees, about the clip that holds it. */
  readonly tilt: number;
  readonly width: number;
  /** Fills the square that it is given. */
  readonly photo: ComponentChildren;
  readonly caption: string;
  readonly isCompact?: boolean;
  /** How its parts enter. */
  readonly motions?: Readonly<Record<'frame' | 'caption' | 'clip', IntroMotion>>;
}

export const noteFonts = ['klee_one', 'lxgw_wenkai'] as const;
const still = { frame: {}, caption: {}, clip: {} };

/** A picture on its print, which is blank until that comes. */
export const PrintedPhoto = ({ link }: { readonly link: string }) => (
  <div class={css.blank}>
    {link && <MediaImageView link={link} width="100%" height="100%" placeholder={<i />} priority />}
  </div>
);

/** An instant photo that hangs by a clip. */
export function PolaroidFrame({ tilt, width, photo, caption, ...props }: PolaroidFrameProps) {
  const { isCompact = false, motions = still } = props;
  const captionStyle = cardFontTextStyle('#2B2622', isCompact ? 10 : 17, { fonts: noteFonts, weight: 600 });
  return (
    <figure
      ref={useIntroMotion(motions.frame)}
      class={`${css.frame} ${isCompact ? css.compact : ''}`}
      style={{ width: `${width}px`, rotate: `${tilt}deg` }}
    >
      <div class={css.photo}>{photo}</div>
      <figcaption ref={useIntroMotion(motions.caption)} class={css.caption} style={captionStyle}>
        {caption}
      </figcaption>
      <i ref={useIntroMotion(motions.clip)} class={css.clip} />
    </figure>
  );
}
