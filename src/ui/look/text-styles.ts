import { signal } from '@preact/signals';
import type { CSSProperties } from 'preact';

export interface TextStyleOptions {
  readonly colour?: string;
  readonly weight?: number;
  /** In pixels, as the size is. */
  readonly letterSpacing?: number;
  /** As a multiple of the size. */
  readonly lineHeight?: number;
}

/** For buttons and upload tools. Other texts state their own line height. */
export function lineHeightForFontSize(size: number): number {
  return Math.abs(size - 14) < 0.75 ? 1.37 : 1.3;
}

interface AppTextStyleOptions extends TextStyleOptions {
  readonly size?: number;
  /** Digits of one width, for figures that change or stand below each other. */
  readonly tabularDigits?: boolean;
}

/**
 * A style for a `style` attribute, where the size is computed. Texts of a fixed size take a `--type-…`
 * token instead.
 */
export function appTextStyle(options: AppTextStyleOptions = {}): CSSProperties {
  const { size = 14, colour = 'var(--ink)', tabularDigits } = options;
  const style = interTextStyle(size, { ...options, colour });
  return tabularDigits ? { ...style, fontVariantNumeric: 'tabular-nums' } : style;
}

/** The same font, in the colour of the text around it. */
export function interTextStyle(size: number, options: TextStyleOptions = {}): CSSProperties {
  return { fontFamily: 'var(--font)', ...sizeAndLook(size, options.weight ?? 400, options) };
}

interface CardTextStyleOptions extends Omit<TextStyleOptions, 'colour'> {
  /** Card fonts in the order of preference. */
  readonly fonts?: readonly string[];
}

/** A creator card's display font, as far as it has been loaded; a serif until then. */
export function cardFontTextStyle(
  colour: string,
  size: number,
  { fonts = [], weight = 900, ...options }: CardTextStyleOptions = {},
): CSSProperties {
  const families = fonts.flatMap((font) => cardFontRegistry.familiesOf(font));
  const style: CSSProperties = {
    fontFamily: [...families.map((family) => JSON.stringify(family)), ...serifs].join(', '),
    ...sizeAndLook(size, weight, { ...options, colour }),
  };
  const hasWeightAxis = families.length > 0 && fonts[0] === 'playfair';
  return hasWeightAxis ? { ...style, fontVariationSettings: `"wght" ${weight}` } : style;
}

const serifs = ['serif', '"Noto Serif CJK SC"', '"Noto Sans CJK SC"'];

function sizeAndLook(size: number, weight: number, options: TextStyleOptions): CSSProperties {
  const { colour, letterSpacing, lineHeight } = options;
  return {
    fontSize: `calc(${size} * var(--text-unit))`,
    fontWeight: weight,
    ...(colour !== undefined && { color: colour }),
    ...(letterSpacing !== undefined && { letterSpacing: `${letterSpacing / size}em` }),
    ...(lineHeight !== undefined && { lineHeight }),
  };
}

/** Which families each card font was registered under. A view that reads it is redrawn when one arrives. */
class CardFontRegistry {
  readonly #families = signal<ReadonlyMap<string, readonly string[]>>(new Map());

  familiesOf(font: string): readonly string[] {
    return this.#families.value.get(font) ?? [];
  }

  register(font: string, families: readonly string[]): void {
    this.#families.value = new Map(this.#families.value).set(font, families);
  }
}

export const cardFontRegistry = new CardFontRegistry();
