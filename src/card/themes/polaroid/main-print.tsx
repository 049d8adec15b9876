import { type IntroMotion, useIntroLength, useIntroMotion } from '../../intro/intro-clock.tsx';
import { Entrance, settling } from '../../intro/intro-entrances.tsx';
import type { CardView } from '../../model/card-view.ts';
import { cardOwnerAvatarUrl } from '../../model/read-card.ts';
import { topCutClip } from '../frame/clips.ts';
import css from './main-print.module.css';
import { PolaroidFrame, PrintedPhoto } from './polaroid-frame.tsx';

/** The photo slides out of the camera and drops a little. The part still inside is cut off. */
const eject: IntroMotion = {
  translate: {
    stops: [
      [100, -194, settling],
      [400, -104.72],
      [530, -104.72, settling],
      [860, -8, 'ease-in'],
      [960, 3, 'ease-in'],
      [1040, 0],
    ],
  },
  clipPath: {
    stops: [
      [99, 256, 'step-end'],
      [100, 186, settling],
      [400, 96.72],
      [530, 96.72, settling],
      [860, 0],
      // Nothing is cut off from here on: the clip that will hold the photo stands out at the top.
      [860, -1],
    ],
    css: (top) => (top < 0 ? 'none' : topCutClip(top)),
  },
};

const swinging = 'cubic-bezier(0.65, 0, 0.35, 1)';
const falling = 'cubic-bezier(0.55, 0, 0.8, 0.3)';

/** Then the photo gets its caption, and swings once the clip holds it. */
const motions = {
  frame: {
    rotate: {
      stops: [
        [1600, 0],
        [1700, 3.4],
        [1800, 2],
      ],
      easing: swinging,
    },
  },
  caption: {
    opacity: {
      stops: [
        [1150, 0],
        [1470, 1],
      ],
      easing: 'ease-out',
    },
  },
  clip: {
    opacity: {
      stops: [
        [1480, 0],
        [1640, 1],
      ],
      easing: falling,
    },
    translate: {
      stops: [
        [1480, -90],
        [1640, 0],
      ],
      easing: falling,
    },
  },
} satisfies Record<string, IntroMotion>;

/** The photo of the owner, which leaves the camera while the card enters. */
export function MainPrint({ card }: { readonly card: CardView }) {
  const isEntering = useIntroLength() !== undefined;
  return (
    <>
      <Entrance class={css.print} motion={eject}>
        <PolaroidFrame
          tilt={2}
          width={156}
          photo={<DevelopingPhoto link={cardOwnerAvatarUrl(card)} />}
          caption={card.displayName}
          motions={motions}
        />
      </Entrance>
      {isEntering && <CameraSlot />}
    </>
  );
}

const developing = (from: number, to: number): IntroMotion => ({
  opacity: {
    stops: [
      [660, from],
      [1500, to],
    ],
    easing: 'ease-in-out',
  },
});

/** Its colours come up over a pale print of the same photo, which has a blue cast at first. */
function DevelopingPhoto({ link }: { link: string }) {
  const isEntering = useIntroLength() !== undefined;
  const photo = <PrintedPhoto link={link} />;
  return (
    <>
      {isEntering && <div class={css.pale}>{photo}</div>}
      <Entrance class={css.photo} motion={developing(0, 1)}>
        {photo}
      </Entrance>
      {isEntering && (
        <Entrance class={css.cast} motion={developing(0.5, 0)}>
          {null}
        </Entrance>
      )}
    </>
  );
}

const slot: IntroMotion = {
  opacity: {
    stops: [
      [0, 0],
      [108, 1],
      [1476, 1],
      [1800, 0],
    ],
  },
};

const CameraSlot = () => <div ref={useIntroMotion(slot)} class={css.slot} data-testid="card-intro-slot" />;
