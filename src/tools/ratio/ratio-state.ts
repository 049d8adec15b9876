/*
 * Holds what the user has entered about the lights, the base and the ambient light, and derives
 * the comparison from it with signals. Edits go through `#change`, which swaps one light in the
 * list; adding, deleting and restoring lights go through `#replace`, which also drops the lock.
 * `result` follows from the lights, the base index and the ambient text, and `changes` and
 * `isIncomplete` follow from `result`. Typed texts are held beside their numbers, so a half-typed
 * field stays as it is while its number is NaN. What the restore methods receive is checked field
 * by field.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { asJsonMapList, type JsonObject, jsonIntOrNull } from '../../values/json.ts';
import { formatDecimal, typedNumber } from '../numbers.ts';
import {
  compareWithLock,
  computeRatio,
  evOfPower,
  powerOfEv,
  powerSteps,
  type RatioLight,
  type RatioLock,
  takeRatioLock,
} from './light-ratio.ts';

/** A light, with the texts of its fields as they were typed. */
export interface TypedLight extends RatioLight {
  /**
   * Stays with the light when a deletion shifts the indexes, so it can serve as a key in a list.
   */
  readonly id: number;
  readonly evText: string;
  readonly distanceText: string;
  /** The last valid numbers. While another one is half typed, the phone stores these. */
  readonly kept: Pick<RatioLight, 'ev' | 'distance'>;
}

const fewestLights = 2;
const mostLights = 4;
const usualDistance = 1.5;

/**
 * `ev` matches `power` here: a quarter of the power is −2 EV.
 */
const firstLights: readonly RatioLight[] = [
  { mode: 'power', power: 1, ev: 0, distance: usualDistance },
  { mode: 'power', power: 4, ev: -2, distance: usualDistance },
];
const addedLight: RatioLight = { mode: 'power', power: 8, ev: -3, distance: 2 };

/**
 * Shared by all states in this module, so no two lights get the same id.
 */
let lastId = 0;
/**
 * The empty texts are only placeholders, which `withTexts` fills from the numbers.
 */
const newLight = (light: RatioLight): TypedLight =>
  withTexts({ ...light, id: ++lastId, evText: '', distanceText: '', kept: light });

const withTexts = (light: TypedLight): TypedLight => ({
  ...light,
  evText: formatDecimal(1, light.ev),
  distanceText: formatDecimal(2, light.distance),
});

/**
 * Replaces each unusable field by itself, so one bad value doesn't cost the whole light. A power
 * that isn't one of the steps becomes 1, and a distance of 0 or less becomes 1.5.
 */
function readLight({ mode, power, ev, distance }: JsonObject): RatioLight {
  const step = jsonIntOrNull(power) ?? 1;
  return {
    mode: mode === 'ev' ? 'ev' : 'power',
    power: powerSteps.includes(step) ? step : 1,
    ev: typeof ev === 'number' ? ev : 0,
    distance: typeof distance === 'number' && distance > 0 ? distance : usualDistance,
  };
}

/** Two to four lights, one of them the base with which the others are compared. */
export class RatioState {
  readonly #lights = signal<readonly TypedLight[]>(firstLights.map(newLight));
  readonly lights: ReadonlySignal<readonly TypedLight[]> = this.#lights;
  readonly #baseIndex = signal(0);
  readonly baseIndex: ReadonlySignal<number> = this.#baseIndex;
  readonly #ambientText = signal('');
  readonly ambientText: ReadonlySignal<string> = this.#ambientText;
  readonly #lock = signal<RatioLock | undefined>(undefined);

  readonly canAdd = computed(() => this.#lights.value.length < mostLights);
  readonly canDelete = computed(() => this.#lights.value.length > fewestLights);
  readonly #ambientEv = computed(() => typedNumber(this.#ambientText.value));
  readonly result = computed(() =>
    computeRatio(this.#lights.value, this.#baseIndex.value, this.#ambientEv.value),
  );
  /** What has changed since the user locked the ratio; `undefined` without a lock. */
  readonly changes = computed(() => {
    const lock = this.#lock.value;
    return lock && compareWithLock(this.result.value, lock);
  });
  /**
   * A light without a usable number shows up as a NaN difference. The ambient field is incomplete
   * only when it holds something other than spaces that can't be read as a number.
   */
  readonly isIncomplete = computed(
    () =>
      this.result.value.lights.some(({ evDiff }) => Number.isNaN(evDiff)) ||
      (this.#ambientText.value.trim() !== '' && this.#ambientEv.value === undefined),
  );
  /**
   * Takes the numbers from `kept`, so a field that is empty for the moment doesn't put NaN into
   * the stored list.
   */
  readonly keptLights = computed(() =>
    this.#lights.value.map(({ mode, power, kept }) => ({
      mode,
      power,
      ev: kept.ev,
      distance: kept.distance,
    })),
  );

  /**
   * What `change` returns wins over the old fields; the other lights stay the same objects. The
   * lock survives, as it is there to show the effect of such edits.
   */
  #change(index: number, change: (light: TypedLight) => Partial<TypedLight>): void {
    this.#lights.value = this.#lights
      .peek()
      .map((light, place) => (place === index ? { ...light, ...change(light) } : light));
  }

  /**
   * Without a valid number `ev` turns to NaN, which takes the light out of the comparison, while
   * `kept.ev` holds on to the last good one.
   */
  typeEv(index: number, evText: string): void {
    const ev = typedNumber(evText);
    this.#change(index, ({ kept }) => ({
      evText,
      ev: ev ?? Number.NaN,
      kept: { ...kept, ev: ev ?? kept.ev },
    }));
  }

  typeDistance(index: number, distanceText: string): void {
    const distance = typedNumber(distanceText) ?? Number.NaN;
    // 0 and negative numbers reach `distance` but never `kept`. Typing "0.5" passes through "0",
    // and until the 5 is there the earlier distance stays kept.
    this.#change(index, ({ kept }) => ({
      distanceText,
      distance,
      kept: { ...kept, distance: distance > 0 ? distance : kept.distance },
    }));
  }

  typeAmbient(text: string): void {
    this.#ambientText.value = text;
  }

  choosePower(index: number, power: number): void {
    this.#change(index, () => ({ power }));
  }

  /** Switches between power and EV. The light stays as bright as the steps of power allow. */
  chooseMode(index: number, mode: RatioLight['mode']): void {
    const light = this.#lights.peek()[index]!;
    if (mode === light.mode) return;
    // Going through `typeEv` keeps the text, the number and the kept number in step: power 8
    // becomes −3 in all three. It must run before the mode changes, as the early return above
    // relies on the old mode.
    if (mode === 'ev') this.typeEv(index, formatDecimal(1, evOfPower(light.power)));
    // Going back to power picks the nearest step, so −2.6 EV becomes power 8. When switching to EV
    // the spread of `false` adds nothing, and the old power stays.
    this.#change(index, ({ ev }) => ({ mode, ...(mode === 'power' && { power: powerOfEv(ev) }) }));
  }

  chooseBase(index: number): void {
    // A lock holds differences from the old base, so it goes together with that base. The batch
    // shows both changes to observers as one.
    batch(() => {
      this.#baseIndex.value = index;
      this.#lock.value = undefined;
    });
  }

  addLight(): void {
    if (this.canAdd.peek()) this.#replace([...this.#lights.peek(), newLight(addedLight)]);
  }

  /** The base stays the same light; without it the first one is the base. */
  deleteLight(index: number): void {
    if (!this.canDelete.peek()) return;
    const base = this.#baseIndex.peek();
    // With the base at index 2, deleting index 0 moves it to 1, deleting index 2 resets it to 0,
    // and deleting index 3 leaves it. Without the batch, observers could see the shorter list with
    // an index past its end.
    batch(() => {
      this.#replace(this.#lights.peek().filter((_, place) => place !== index));
      this.#baseIndex.value = index === base ? 0 : index < base ? base - 1 : base;
    });
  }

  /** The lock compares the lights by their index: with other lights it has to go. */
  #replace(lights: readonly TypedLight[]): void {
    batch(() => {
      // Texts are written anew from the numbers, so a half-typed field loses its text here.
      this.#lights.value = lights.map(withTexts);
      this.#lock.value = undefined;
    });
  }

  toggleLock(): void {
    this.#lock.value = this.#lock.peek() ? undefined : takeRatioLock(this.result.peek());
  }

  /**
   * Takes at most four entries. With fewer than two usable ones the present lights stay.
   */
  restoreLights(list: unknown): void {
    const lights = asJsonMapList(list).slice(0, mostLights).map(readLight);
    if (lights.length >= fewestLights) this.#replace(lights.map(newLight));
    // With fewer lights than before, the base may be missing.
    this.restoreBase(this.#baseIndex.peek());
  }

  /**
   * The index is checked against the present lights, so the lights must be restored first.
   * Anything that points to no light becomes 0.
   */
  restoreBase(value: unknown): void {
    const index = jsonIntOrNull(value) ?? 0;
    this.#baseIndex.value = this.#lights.peek()[index] ? index : 0;
  }

  restoreAmbient(text: unknown): void {
    this.#ambientText.value = typeof text === 'string' ? text : '';
  }
}
