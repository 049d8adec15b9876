import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { JsonObject } from '../../../values/json.ts';

/** Looks that only members can save. */
const memberKeys = ['layout', 'motion_bg', 'intro_type', 'intro_image_id', 'intro_duration', 'show_brand'];

/** Where a film plays. */
export type FilmSlot = 'intro' | 'background';

export const filmKeys: Readonly<Record<FilmSlot, string>> = {
  intro: 'intro_type',
  background: 'motion_bg',
};

/** Looks for members that a user without a membership tries out. They last as long as the editor is open. */
export class LooksDraft {
  readonly #values = signal<JsonObject>({});
  readonly values: ReadonlySignal<JsonObject> = this.#values;
  /** Chosen films that aren't uploaded yet: after becoming a member the user needn't pick them again. */
  readonly #films = new Map<FilmSlot, File>();
  readonly hasMemberLooks = computed(() => Object.keys(this.toSave).length > 0);

  get films(): ReadonlyMap<FilmSlot, File> {
    return this.#films;
  }

  get toSave(): JsonObject {
    const values = this.#values.value;
    return Object.fromEntries(memberKeys.filter((key) => key in values).map((key) => [key, values[key]]));
  }

  put(change: JsonObject, film?: readonly [FilmSlot, File]): void {
    if (film) this.#films.set(...film);
    this.#values.value = { ...this.#values.peek(), ...change };
  }

  remove(keys: readonly string[]): void {
    const values = Object.entries(this.#values.peek()).filter(([key]) => !keys.includes(key));
    this.#values.value = Object.fromEntries(values);
    for (const [slot, key] of Object.entries(filmKeys))
      if (keys.includes(key)) this.#films.delete(slot as FilmSlot);
  }

  clear(): void {
    this.#values.value = {};
    this.#films.clear();
  }
}
