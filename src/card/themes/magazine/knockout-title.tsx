import { useState } from 'preact/hooks';
import { usePictureAddress } from '../../../ui/pictures/images.tsx';
import css from './masthead.module.css';
import { titleSize, titleStyle } from './title-style.ts';

/** The size of a page for which the look was designed. */
const [canvasWidth, canvasHeight] = [402, 874];
/** The title's box begins this much above its line. */
const overhang = 0.3 * titleSize;

interface KnockoutTitleProps {
  readonly text: string;
  readonly pictureLink: string;
  /** Where the title stands on the page that the picture covers. */
  readonly left: number;
  readonly top: number;
}

/** A title whose letters show the picture behind the page. */
export function KnockoutTitle({ text, pictureLink, left, top }: KnockoutTitleProps) {
  const address = usePictureAddress(pictureLink);
  const [picture, setPicture] = useState({ width: 0, height: 0 });
  const isLoaded = address !== undefined && picture.width > 0;
  const { width, height } = isLoaded ? picture : { width: canvasWidth, height: canvasHeight };
  const scale = Math.max(canvasWidth / width, canvasHeight / height);
  const [shownWidth, shownHeight] = [width * scale, height * scale];
  const x = (canvasWidth - shownWidth) / 2 - left;
  const y = (canvasHeight - shownHeight) / 2 - top + overhang;
  const paint = isLoaded
    ? `url(${JSON.stringify(address)})`
    : 'linear-gradient(to bottom right, #ff3d7f, #24212a)';
  return (
    <div
      class={css.knockout}
      style={{
        ...titleStyle('transparent'),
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
