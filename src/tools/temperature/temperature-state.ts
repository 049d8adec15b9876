/*
 * Holds one light in kelvin, the texts of its two input fields and the stack of gels. Typing,
 * slider and presets all end in #take, which sets the temperature and rewrites the fields that
 * were not typed in. Result and colours are computed from these signals, so they follow by
 * themselves. The restore methods check stored values before they take them.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { asJsonMapList, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import { formatDecimal, typedNumber } from '../numbers.ts';
import {
  computeGelStack,
  coolest,
  type Gel,
  gelById,
  isKelvinInRange,
  reciprocalMega,
  type StackedGel,
  warmest,
} from './gels.ts';
import { applyCcTint, kelvinToRgb } from './light-colour.ts';

const daylight = 5600;
/** How many pieces of one gel can be stacked. */
const mostPieces = 9;

const withinRange = (kelvin: number) => Math.min(coolest, Math.max(warmest, kelvin));

/** A light's colour temperature, and the gels before it. */
export class TemperatureState {
  /**
   * Can lie outside the range while someone types; sliderKelvin is the limited one.
   */
  readonly #kelvin = signal(daylight);
  readonly kelvin: ReadonlySignal<number> = this.#kelvin;
  /** The last valid temperature. While another one is half typed, the phone stores this. */
  readonly #keptKelvin = signal(daylight);
  readonly keptKelvin: ReadonlySignal<number> = this.#keptKelvin;
  readonly #kelvinText = signal('');
  readonly kelvinText: ReadonlySignal<string> = this.#kelvinText;
  readonly #miredText = signal('');
  readonly miredText: ReadonlySignal<string> = this.#miredText;
  /**
   * Replaced by a new array at each change, since a signal does not notice a change inside its
   * value.
   */
  readonly #gels = signal<readonly StackedGel[]>([]);
  /** The gels, in the order in which they were first added. */
  readonly gels: ReadonlySignal<readonly StackedGel[]> = this.#gels;

  readonly isInRange = computed(() => isKelvinInRange(this.#kelvin.value));
  /** The slider's value: the light's colour temperature, limited to the slider's range. */
  readonly sliderKelvin = computed(() => withinRange(this.#kelvin.value));
  readonly result = computed(() => computeGelStack(this.#gels.value, this.#kelvin.value));
  readonly sourceColour = computed(() => kelvinToRgb(this.sliderKelvin.value));
  readonly resultColour = computed(() => {
    const { resultMired, resultKelvin, cc } = this.result.value;
    // For an impossible light resultKelvin is NaN, which would pass through withinRange and be
    // drawn as 6500 K.
    const kelvin = resultMired > 0 ? withinRange(resultKelvin) : coolest;
    return applyCcTint(kelvinToRgb(kelvin), cc);
  });

  /**
   * Fills both texts, which start empty.
   */
  constructor() {
    this.setKelvin(daylight);
  }

  /** Keeps the typed text and converts it for the field with mired. */
  typeKelvin(text: string): void {
    batch(() => {
      this.#kelvinText.value = text;
      const kelvin = typedNumber(text) ?? 0;
      // Only the other field is rewritten; formatting this one would disturb the typing.
      if (kelvin > 0) this.#take(kelvin, this.#miredText);
    });
  }

  typeMired(text: string): void {
    batch(() => {
      this.#miredText.value = text;
      // The kelvin stays unrounded: 178.6 mired is kept as 5599.1 K.
      const mired = typedNumber(text) ?? 0;
      if (mired > 0) this.#take(reciprocalMega(mired), this.#kelvinText);
    });
  }

  setKelvin(kelvin: number): void {
    batch(() => this.#take(kelvin, this.#kelvinText, this.#miredText));
  }

  /**
   * Needs a kelvin above 0. The texts are the signals to rewrite, compared by identity.
   */
  #take(kelvin: number, ...texts: readonly ReadonlySignal<string>[]): void {
    this.#kelvin.value = kelvin;
    if (isKelvinInRange(kelvin)) this.#keptKelvin.value = kelvin;
    if (texts.includes(this.#kelvinText)) this.#kelvinText.value = formatDecimal(0, kelvin);
    if (texts.includes(this.#miredText)) this.#miredText.value = formatDecimal(1, reciprocalMega(kelvin));
  }

  addGel({ id }: Gel): void {
    const isThere = this.#gels.peek().some((one) => one.id === id);
    if (isThere) this.#change(id, 1);
    else this.#gels.value = [...this.#gels.peek(), { id, count: 1 }];
  }

  removeGel(id: string): void {
    this.#change(id, -1);
  }

  /**
   * Stops at nine pieces and drops a gel whose count reaches 0. With an unknown id the place is
   * −1, no entry matches and the stack keeps its content.
   */
  #change(id: string, by: number): void {
    const gels = this.#gels.peek();
    const place = gels.findIndex((one) => one.id === id);
    const changed = gels.map((gel, index) =>
      index === place ? { id, count: Math.min(mostPieces, gel.count + by) } : gel,
    );
    this.#gels.value = changed.filter(({ count }) => count > 0);
  }

  clearGels(): void {
    this.#gels.value = [];
  }

  /**
   * Anything but a number in range leaves the light as it is.
   */
  restoreKelvin(kelvin: unknown): void {
    if (typeof kelvin === 'number' && isKelvinInRange(kelvin)) this.setKelvin(kelvin);
  }

  /**
   * Replaces the whole stack. A count of 12 becomes 9; entries with an unknown gel or no usable
   * count are dropped.
   */
  restoreGels(list: unknown): void {
    this.#gels.value = asJsonMapList(list)
      .map((gel) => ({
        id: textOrEmpty(gel.id),
        count: Math.min(mostPieces, jsonIntOrNull(gel.count) ?? 0),
      }))
      .filter(({ id, count }) => gelById.has(id) && count > 0);
  }
}
