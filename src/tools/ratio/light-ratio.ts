import { roundHalfUp } from '../../images/pixels/pixel-rect.ts';

/**
 * Brightness is measured against a light at full power one metre away, in stops: one stop more is twice as
 * bright.
 */
export interface RatioLight {
  readonly mode: 'power' | 'ev';
  /** The divisor of the power: 1 is full power, 8 is 1/8. */
  readonly power: number;
  /** Stops above or below full power; `NaN` while the field is empty. */
  readonly ev: number;
  /** In metres; `NaN` while the field is empty. */
  readonly distance: number;
}

export interface RatioLightResult {
  readonly isBase: boolean;
  /** How bright it is at the subject, in stops. */
  readonly level: number;
  /** The difference to the base light, in stops. */
  readonly evDiff: number;
  readonly ratioText: string;
}

export interface RatioResult {
  readonly lights: readonly RatioLightResult[];
  readonly ambient: { readonly ev: number; readonly ratioText: string } | undefined;
  readonly totalLevel: number;
  readonly totalEv: number;
}

export interface RatioLock {
  readonly levels: readonly number[];
  readonly totalLevel: number;
}

export const powerSteps: readonly number[] = [1, 2, 4, 8, 16, 32, 64, 128];

const isUsable = (value: number) => Number.isFinite(value) && value > 0;
const stopsOf = (value: number) => (isUsable(value) ? Math.log2(value) : Number.NaN);
const roundToTenth = (value: number) => roundHalfUp(value * 10) / 10;

const outputOf = ({ mode, power, ev }: RatioLight) => (mode === 'ev' ? 2 ** ev : 1 / power);

/** Light falls off with the square of the distance. */
function illuminanceOf(light: RatioLight): number {
  const output = outputOf(light);
  const isKnown = isUsable(output) && isUsable(light.distance);
  return isKnown ? output / (light.distance * light.distance) : Number.NaN;
}

/** A light that lacks a number adds nothing; without the base light there is nothing to compare with. */
export function computeRatio(
  lights: readonly RatioLight[],
  baseIndex: number,
  ambientEv: number | undefined,
): RatioResult {
  const illuminances = lights.map(illuminanceOf);
  const base = illuminances[baseIndex]!;
  const ambient = isUsable(base) && ambientEv !== undefined ? base * 2 ** ambientEv : 0;
  const total = illuminances.filter(isUsable).reduce((sum, one) => sum + one, ambient);
  return {
    lights: illuminances.map((own, index) => {
      const isKnown = isUsable(own) && isUsable(base);
      return {
        isBase: index === baseIndex,
        level: isKnown ? stopsOf(own) : Number.NaN,
        evDiff: stopsOf(own / base),
        ratioText: formatRatio(base, own),
      };
    }),
    ambient:
      isUsable(base) && ambientEv !== undefined
        ? { ev: ambientEv, ratioText: formatRatio(base, ambient) }
        : undefined,
    totalLevel: stopsOf(total),
    totalEv: stopsOf(total / base),
  };
}

/** The darker light to the brighter one, whichever comes first; empty when one is missing. */
function formatRatio(a: number, b: number): string {
  if (!isUsable(a) || !isUsable(b)) return '';
  const ratio = roundToTenth(Math.max(a, b) / Math.min(a, b));
  return `1:${Number.isInteger(ratio) ? ratio : ratio.toFixed(1)}`;
}

/** Always with a sign and one decimal. */
export function formatSignedEv(stops: number): string {
  if (!Number.isFinite(stops)) return '—';
  const tenths = roundToTenth(stops);
  return `${tenths > 0 ? '+' : tenths < 0 ? '−' : '±'}${Math.abs(tenths).toFixed(1)}`;
}

export const takeRatioLock = ({ lights, totalLevel }: RatioResult): RatioLock => ({
  levels: lights.map(({ level }) => level),
  totalLevel,
});

/** By how many stops each light, and all together, have changed since the lock. */
export const compareWithLock = (result: RatioResult, lock: RatioLock) => ({
  lights: result.lights.map(({ level }, index) => level - (lock.levels[index] ?? Number.NaN)),
  total: result.totalLevel - lock.totalLevel,
});

export const evOfPower = (power: number): number => roundToTenth(0 - Math.log2(power));

/** The nearest step of power: of two equally near ones the brighter, and full power for `NaN`. */
export function powerOfEv(ev: number): number {
  const awayFrom = (power: number) => Math.abs(-ev - Math.log2(power));
  return powerSteps.reduce((best, power) => (awayFrom(power) < awayFrom(best) ? power : best));
}
