import type { ComponentChildren } from 'preact';
import { type IntroMotion, useIntroLength, useIntroMotion } from './intro-clock.tsx';

/** Fast at first, and gently into its place. */
export const settling = 'cubic-bezier(0.22, 1, 0.36, 1)';

interface EntranceProps {
  readonly delay: number;
  readonly duration: number;
  readonly class?: string;
  readonly children: ComponentChildren;
}

/** Rises into its place while it fades in. */
export function IntroSlideUp({ offset, ...props }: EntranceProps & { readonly offset: number }) {
  const { delay, duration } = props;
  const end = delay + duration;
  return (
    <Entrance
      {...props}
      motion={{
        opacity: {
          stops: [
            [delay, 0],
            [end, 1],
          ],
          easing: settling,
        },
        translate: {
          stops: [
            [delay, offset],
            [end, 0],
          ],
          easing: settling,
        },
      }}
    />
  );
}

/** Lands like a stamp, turned by `angle` degrees at first. */
export function IntroStampIn({ angle, ...props }: EntranceProps & { readonly angle: number }) {
  const { delay, duration } = props;
  const landing = delay + 0.72 * duration;
  const end = delay + duration;
  const stops = (first: number, landed: number, last: number) => ({
    stops: [
      [delay, first],
      [landing, landed],
      [end, last],
    ] as const,
    easing: settling,
  });
  return (
    <Entrance
      {...props}
      motion={{
        opacity: {
          stops: [
            [delay, 0],
            [landing, 1],
          ],
          easing: settling,
        },
        translate: stops(-16, 1, 0),
        scale: stops(1.16, 0.98, 1),
        rotate: stops(angle, angle / 5, 0),
      }}
    />
  );
}

interface MovingProps extends Pick<EntranceProps, 'class' | 'children'> {
  readonly motion: IntroMotion;
}

/** A part that enters in a way of its own. */
export function Entrance({ motion, class: name, children }: MovingProps) {
  return (
    <div ref={useIntroMotion(motion)} class={name}>
      {children}
    </div>
  );
}

/** For bars and buttons over the card: they fade in last, and can't be tapped before. */
export function IntroBarFade({ children }: { readonly children: ComponentChildren }) {
  const length = useIntroLength();
  const end = length ?? 0;
  const bar = useIntroMotion({
    opacity: {
      stops: [
        [end - 300, 0],
        [end, 1],
      ],
    },
  });
  return (
    <div ref={bar} inert={length !== undefined}>
      {children}
    </div>
  );
}
