import { useState } from 'preact/hooks';
import { isAtHand, isGuestBrowsing, isLowData, MediaImageView } from '../ui/pictures/images.tsx';
import { chooseMediaSource, mediaSourcesOf, type PictureRoom } from './media-sources.ts';
import css from './steady-work-picture.module.css';
import type { Work } from './work.ts';

interface SteadyWorkPictureProps {
  readonly work: Work;
  /** The room that it has at most, in pixels. */
  readonly width: number;
  readonly height: number;
}

/**
 * A work's picture, whole and as large as it fits. Until it has come, the one from the list stands there; and
 * when its owner has changed it, the former one, so that nothing goes dark in between.
 */
export function SteadyWorkPicture({ work, width, height }: SteadyWorkPictureProps) {
  const json = work.json.value;
  const room = {
    width,
    height,
    pixelRatio: devicePixelRatio,
    isGuest: isGuestBrowsing(),
    lowData: isLowData(),
  };
  const wanted = chooseMediaSource(json, { ...room, purpose: 'detail' });
  const [shown, setShown] = useState(() => pictureOfList(work, room));
  return (
    <>
      {[...new Set([shown, wanted])].map((link) => (
        <div key={link} class={css.layer}>
          <MediaImageView
            link={link}
            width="100%"
            height="100%"
            fit="contain"
            placeholder=""
            priority
            onShown={() => link === wanted && setShown(link)}
          />
        </div>
      ))}
    </>
  );
}

/** The largest that can be drawn at once, else what a tile would load. */
function pictureOfList(work: Work, room: Omit<PictureRoom, 'purpose'>): string {
  const json = work.json.peek();
  const { standard, lowView, lowCard, thumb } = mediaSourcesOf(json);
  const atHand = [standard, lowView, lowCard, thumb].find((link) => link !== '' && isAtHand(link));
  return atHand ?? chooseMediaSource(json, { ...room, width: 0, height: 0, purpose: 'card' });
}
