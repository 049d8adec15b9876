import type { ComponentChildren } from 'preact';
import { isGuestBrowsing, isLowData, MediaImageView } from '../../ui/pictures/images.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import type { Work } from '../work.ts';
import { chooseMediaSource, type ImagePurpose } from './media-sources.ts';

interface WorkImageProps {
  readonly work: Work;
  readonly purpose: ImagePurpose;
  /** The room that the picture has, in pixels; 0 where it is not bounded. */
  readonly width: number;
  readonly height: number;
  readonly fit?: 'cover' | 'contain';
  readonly placeholder?: ComponentChildren;
  /** Loads only near the screen. */
  readonly deferred?: boolean;
}

/** A work's picture, in the size that its room, the phone and the user's wishes ask for. Fills its parent. */
export function WorkImageView({ deferred, ...props }: WorkImageProps) {
  if (!deferred) return <SizedPicture {...props} />;
  return (
    <NearViewportGate>
      {(isNear) => (isNear ? <SizedPicture {...props} /> : props.placeholder)}
    </NearViewportGate>
  );
}

function SizedPicture({ work, purpose, width, height, fit, placeholder }: WorkImageProps) {
  return (
    <MediaImageView
      link={pictureFor(work, purpose, width, height)}
      width="100%"
      height="100%"
      fit={fit}
      placeholder={placeholder}
      priority={purpose === 'detail'}
    />
  );
}

/** The file of a work's picture that fits the room, the phone and the user's wishes. */
export const pictureFor = (work: Work, purpose: ImagePurpose, width: number, height: number): string =>
  chooseMediaSource(work.json.value, {
    purpose,
    width,
    height,
    pixelRatio: devicePixelRatio,
    isGuest: isGuestBrowsing(),
    lowData: isLowData(),
  });
