/*
 * Draws two small SVG pictures from plain numbers: a compass with sun and shadow, and the moon's
 * disc. Neither keeps state, and both are hidden from screen readers, so the same facts have to
 * stand as text beside them.
 */
import css from './sky-drawings.module.css';

const radians = Math.PI / 180;

interface CompassProps {
  /** Clockwise from north. */
  readonly azimuth: number;
  /**
   * In degrees; 0 and less count as below the horizon.
   */
  readonly altitude: number;
}

/** Where the sun stands, nearer to the middle the higher it is, and where shadows fall. */
export function SunCompass({ azimuth, altitude }: CompassProps) {
  const isUp = altitude > 0;
  // Shrinks from 1 at the horizon to 0.15 at the zenith, so the ray keeps a visible direction.
  // Altitude 45 gives 1 - 0.425 = 0.575, which puts the sun 26.45 from the middle.
  const length = isUp ? 1 - (0.85 * Math.min(altitude, 90)) / 90 : 1;
  // SVG's y grows downwards, hence the minus: azimuth 0 gives (0, -1), up to the north, and 90
  // gives (1, 0), right to the east. A negative `way` below points to the opposite side, where the
  // shadow falls.
  const [x, y] = [Math.sin(azimuth * radians), -Math.cos(azimuth * radians)];
  const at = (way: number) => [60 + way * x, 60 + way * y] as const;
  const sun = at(46 * length);
  return (
    <svg class={css.compass} viewBox="0 0 120 120" data-testid="cal-compass" aria-hidden="true">
      <circle class={css.ground} cx={60} cy={60} r={52} />
      <text x={60} y={14}>
        北
      </text>
      <text x={104} y={60}>
        东
      </text>
      <text x={60} y={106}>
        南
      </text>
      <text x={16} y={60}>
        西
      </text>
      {isUp && <path class={css.shadow} d={`M60 60L${at(-36.8).join(' ')}`} />}
      <path class={css.ray} d={`M60 60L${sun.join(' ')}`} />
      <circle class={isUp ? css.up : css.down} cx={sun[0]} cy={sun[1]} r={7} />
    </svg>
  );
}

interface MoonDiscProps {
  /** The lit part of the disc, from 0 to 1. */
  readonly lit: number;
  readonly isWaxing: boolean;
}

/** The moon's lit part: on its right while it grows. */
export function MoonDisc({ lit, isWaxing }: MoonDiscProps) {
  const part = Math.min(Math.max(lit, 0), 1);
  // Half the width of the ellipse that forms the inner edge: a lit part of 0.25 gives 0.5 * 32 =
  // 16. The minimum keeps the radius above 0 at exactly one half.
  const inner = Math.max(Math.abs(1 - 2 * part) * 32, 0.01);
  const outerTurn = isWaxing ? 1 : 0;
  // Up to one half the inner edge bends towards the lit rim and leaves a crescent; beyond that it
  // bulges into the other half.
  const innerTurn = part > 0.5 ? outerTurn : 1 - outerTurn;
  return (
    <svg class={css.moon} viewBox="0 0 76 76" data-testid="cal-moon-icon" aria-hidden="true">
      <circle class={css.dark} cx={38} cy={38} r={32} />
      {part > 0.005 && (
        <path class={css.lit} d={`M38 6A32 32 0 0 ${outerTurn} 38 70A${inner} 32 0 0 ${innerTurn} 38 6Z`} />
      )}
      <circle class={css.rim} cx={38} cy={38} r={32} />
    </svg>
  );
}
