import type { IntroMotion } from '../../intro/intro-clock.tsx';
import { leftFractionClip } from '../frame/clips.ts';

export const easingOut = 'cubic-bezier(0, 0, 0.58, 1)';

/** While the paper still lies over it, the photo comes to rest. */
export const zoom: IntroMotion = {
  scale: {
    stops: [
      [700, 1.08],
      [1700, 1],
    ],
    easing: 'cubic-bezier(0.3, 0, 0.2, 1)',
  },
};

export const veilFade: IntroMotion = {
  opacity: {
    stops: [
      [700, 1],
      [1500, 0],
    ],
    easing: 'cubic-bezier(0.42, 0, 0.58, 1)',
  },
};

/** For the small print, which comes last. */
export const lateFade: IntroMotion = {
  opacity: {
    stops: [
      [1500, 0],
      [1950, 1],
    ],
    easing: easingOut,
  },
};

/** As if a marker ran over it, one line after the other. */
export function highlightWipe(line: number): IntroMotion {
  const start = 1450 + 90 * line;
  return {
    clipPath: {
      stops: [
        [start, 0],
        [start + 380, 1],
      ],
      easing: 'cubic-bezier(0.6, 0, 0.2, 1)',
      css: leftFractionClip,
    },
  };
}
