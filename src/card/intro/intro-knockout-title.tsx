/*
 * Sizes and places one background so that the letters of a title act as windows onto a picture
 * that covers the whole page. The picture's address comes from a hook, and a hidden `img` loads
 * the same address just to report its natural size. Until both are there, a gradient takes the
 * picture's place and goes through the same arithmetic.
 */
import { useState } from 'preact/hooks';
import { cardFontTextStyle } from '../../ui/look/text-styles.ts';
import { usePictureAddress } from '../../ui/pictures/images.tsx';
import css from './intro-knockout-title.module.css';

/** The size in which the look was drawn. */
const [canvasWidth, canvasHeight] = [402, 874];

interface IntroKnockoutTitleProps {
  readonly text: string;
  readonly pictureLink: string;
  /** Where the title stands on the page that the picture covers. */
  readonly left: number;
  readonly top: number;
}

/** A title whose letters show the picture behind the page. */
export function IntroKnockoutTitle({ text, pictureLink, left, top }: IntroKnockoutTitleProps) {
  const address = usePictureAddress(pictureLink);
  const [picture, setPicture] = useState({ width: 0, height: 0 });
  // The size starts as 0 by 0, so this check also keeps the divisions below from dividing by zero.
  const isLoaded = address !== undefined && picture.width > 0;
  const { width, height } = isLoaded ? picture : { width: canvasWidth, height: canvasHeight };
  // The larger ratio makes the picture cover the canvas, as `cover` would. A 1000 by 1000 picture
  // gets max(0.402, 0.874) = 0.874 and is shown 874 by 874.
  const scale = Math.max(canvasWidth / width, canvasHeight / height);
  const [shownWidth, shownHeight] = [width * scale, height * scale];
  // Centred on the page, then moved back by the title's own place, since a background is
  // positioned from its element's corner. For that square picture and a `left` of 24: (402 - 874)
  // / 2 - 24 = -260.
  const x = (canvasWidth - shownWidth) / 2 - left;
  const y = (canvasHeight - shownHeight) / 2 - top;
  // `JSON.stringify` adds the quotes and escapes those inside the address, so it stays one CSS
  // string.
  const paint = isLoaded
    ? `url(${JSON.stringify(address)})`
    : 'linear-gradient(to bottom right, #ff3d7f, #24212a)';
  return (
    <div
      class={css.title}
      style={{
        ...cardFontTextStyle('transparent', 72, {
          fonts: ['playfair', 'noto_serif_sc'],
          letterSpacing: -2,
          lineHeight: 1,
        }),
        backgroundImage: paint,
        backgroundSize: `${shownWidth}px ${shownHeight}px`,
        backgroundPosition: `${x}px ${y}px`,
      }}
      data-testid="card-intro-knockout"
    >
      {text}
      {address && (
        <img
          hidden
          src={address}
          alt=""
          onLoad={({ currentTarget: { naturalWidth, naturalHeight } }) =>
            setPicture({ width: naturalWidth, height: naturalHeight })
          }
        />
      )}
    </div>
  );
}
