import { useState } from 'preact/hooks';
import {
  isAtHand,
  isGuestBrowsing,
  isLowData,
  MediaImageView,
  type PictureProps,
} from '../../ui/pictures/images.tsx';
import type { Work } from '../work.ts';
import { chooseMediaSource, mediaSourcesOf } from './media-sources.ts';
import css from './steady-picture.module.css';

interface SteadyPictureProps {
  /**
   * Files of one picture, from the one that can be drawn at once to the sharpest. Each is drawn over the one
   * before, so that nothing flashes.
   */
  readonly links: readonly string[];
  /** Loads no further files; those that have loaded stay. */
  readonly isResting?: boolean;
  readonly onShown?: (link: string) => void;
  readonly onFailure?: PictureProps['onFailure'];
}

/** A picture as large as it fits, that gets sharper without a flash. Fills its parent. */
export function SteadyPicture({ links, isResting, onShown, onFailure }: SteadyPictureProps) {
  const [shown, setShown] = useState(links[0]);
  // A file that is no longer in `links` stays until the next one has loaded.
  const better = isResting ? [] : links.slice(links.indexOf(shown ?? '') + 1);
  const layers = shown === undefined ? better : [shown, ...better];
  return (
    <>
      {layers.map((link) => (
        <div key={link} class={css.layer}>
          <MediaImageView
            link={link}
            width="100%"
            height="100%"
            fit="contain"
            placeholder=""
            priority
            onShown={() => {
              setShown(link);
              onShown?.(link);
            }}
            onFailure={link === links.at(-1) ? onFailure : undefined}
          />
        </div>
      ))}
    </>
  );
}

/** The largest file of a work's picture that can be drawn at once, else what a tile would load; empty for none. */
export function pictureOfList(work: Work): string {
  const json = work.json.peek();
  const { standard, lowView, lowCard, thumb } = mediaSourcesOf(json);
  const atHand = [standard, lowView, lowCard, thumb].find((link) => link !== '' && isAtHand(link));
  if (atHand) return atHand;
  const phone = { pixelRatio: devicePixelRatio, isGuest: isGuestBrowsing(), lowData: isLowData() };
  return chooseMediaSource(json, { ...phone, width: 0, height: 0, purpose: 'card' });
}
