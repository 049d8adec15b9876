/*
 * Builds the table of gels from four families and four strengths, and works out what a stack of
 * them does to a light. Shifts add up in mired, not in kelvin, so the light is converted to mired,
 * shifted and converted back. Green and magenta are summed apart from that.
 */
import { roundHalfUp } from '../../images/pixels/pixel-rect.ts';

export type GelFamily = 'cto' | 'ctb' | 'plusgreen' | 'minusgreen';

export interface Gel {
  readonly id: string;
  readonly family: GelFamily;
  readonly strength: string;
  readonly label: string;
  /** What the gel adds to the colour temperature, in mired. */
  readonly miredShift: number;
  /** How much green the gel adds; below 0 it adds magenta. */
  readonly ccShift: number;
}

export interface StackedGel {
  readonly id: string;
  readonly count: number;
}

const families = [
  { family: 'cto', name: 'CTO', heading: 'CTO（变暖）', mired: 159, cc: 0 },
  { family: 'ctb', name: 'CTB', heading: 'CTB（变冷）', mired: -131, cc: 0 },
  { family: 'plusgreen', name: 'Plus Green', heading: 'Plus Green（加绿）', mired: 0, cc: 30 },
  { family: 'minusgreen', name: 'Minus Green', heading: 'Minus Green（加品红）', mired: 0, cc: -30 },
] as const;

/**
 * Part of the id, text shown, share of the full shift. A restored stack is matched by id, so a
 * changed first column would lose its gels.
 */
const strengths = [
  ['1/8', '1/8', 0.125],
  ['1/4', '1/4', 0.25],
  ['1/2', '1/2', 0.5],
  ['full', 'Full', 1],
] as const;

/**
 * The size is rounded and the sign put back, so that halves go away from zero: −131 × 0.5 is −65.5
 * and becomes −66. CC stays unrounded, as in 30 × 0.125 = 3.75.
 */
export const gelGroups = families.map(({ family, name, heading, mired, cc }) => ({
  heading,
  gels: strengths.map(
    ([strength, label, factor]): Gel => ({
      id: `${family}-${strength}`,
      family,
      strength: label,
      label: `${label} ${name}`,
      miredShift: Math.sign(mired) * roundHalfUp(Math.abs(mired) * factor),
      ccShift: cc * factor,
    }),
  ),
}));

export const gelById: ReadonlyMap<string, Gel> = new Map(
  gelGroups.flatMap(({ gels }) => gels.map((gel) => [gel.id, gel])),
);

/**
 * The lower limit: warm light has the low kelvin numbers.
 */
export const warmest = 1500;
export const coolest = 12_000;

/**
 * Both ends belong to the range; NaN does not.
 */
export const isKelvinInRange = (kelvin: number): boolean => kelvin >= warmest && kelvin <= coolest;

/** Kelvin to mired, and back. */
export const reciprocalMega = (value: number): number =>
  Number.isFinite(value) && value > 0 ? 1_000_000 / value : Number.NaN;

export interface GelStackResult {
  readonly shift: number;
  /** 0 and below is impossible: no light is that blue. */
  readonly resultMired: number;
  /**
   * NaN when resultMired is 0 or below.
   */
  readonly resultKelvin: number;
  readonly cc: number;
  readonly inRange: boolean;
}

export function computeGelStack(stack: readonly StackedGel[], kelvin: number): GelStackResult {
  const sum = (shiftOf: (gel: Gel) => number) =>
    stack.reduce((total, { id, count }) => total + shiftOf(gelById.get(id)!) * count, 0);
  const shift = sum(({ miredShift }) => miredShift);
  const resultMired = reciprocalMega(kelvin) + shift;
  const resultKelvin = reciprocalMega(resultMired);
  return {
    shift,
    resultMired,
    resultKelvin,
    cc: sum(({ ccShift }) => ccShift),
    inRange: isKelvinInRange(resultKelvin),
  };
}
