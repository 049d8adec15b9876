import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { isSameValue } from '../../state/merge-rows.ts';
import { isStackLayout } from '../collage/collage-layout.ts';
import { type CollageSettings, untouched } from '../collage/collage-settings.ts';
import type { EditorConfig } from './editor-config.ts';
import type { EditorImage } from './editor-image.ts';

export type CollageLook = Omit<CollageSettings, 'cells' | 'transforms'> & {
  /** The background isn't one of the offered colours. */
  readonly isCustom: boolean;
};

/** Which picture is in which cell, and how it is moved and zoomed there. */
type Arrangement = Pick<CollageSettings, 'cells' | 'transforms'>;

/** The settings for a collage of the present pictures. They stay when the user goes to another step. */
export class CollageDraft {
  readonly #config: EditorConfig;
  readonly #look: Signal<CollageLook>;
  readonly look: ReadonlySignal<CollageLook>;
  /** All readable pictures that aren't collages themselves. */
  readonly inputs: ReadonlySignal<readonly EditorImage[]>;
  readonly template = computed(() => {
    const { templates } = this.#config;
    return templates.find(({ code }) => code === this.look.value.template) ?? templates[0]!;
  });
  /** Identifies template and pictures: an arrangement is only valid for these. */
  readonly key = computed(() =>
    [this.template.value.code, ...this.inputs.value.map(({ id }) => id)].join(','),
  );
  /** The user's arrangement, and the `key` that it is valid for. */
  readonly #arranged = signal<{ readonly key: string; readonly now: Arrangement } | undefined>(undefined);
  /** The default: one picture after the other. */
  readonly #filled = computed<Arrangement>(() => {
    const [template, count] = [this.template.value, this.inputs.value.length];
    const length = isStackLayout(template) ? count : template.cells.length;
    return {
      cells: Array.from({ length }, (_, cell) => (cell < count ? cell : -1)),
      transforms: Array.from({ length }, () => untouched),
    };
  });
  readonly arrangement = computed(() => {
    const arranged = this.#arranged.value;
    return arranged?.key === this.key.value ? arranged.now : this.#filled.value;
  });
  readonly settings = computed<CollageSettings>(() => {
    const { isCustom: _, ...look } = this.look.value;
    return { ...look, ...this.arrangement.value };
  });
  /** The settings of the last collage; before the first one, the defaults. */
  readonly #made: Signal<{ readonly key: string; readonly settings: CollageSettings }>;
  /** The user has changed something since, and has not made a collage of it. */
  readonly isUnmade = computed(() => {
    const made = this.#made.value;
    const { cells, transforms } = made.key === this.key.value ? made.settings : this.#filled.value;
    return (
      this.inputs.value.length > 0 &&
      !isSameValue(this.settings.value, { ...made.settings, cells, transforms })
    );
  });

  constructor(config: EditorConfig, images: ReadonlySignal<readonly EditorImage[]>) {
    this.#config = config;
    this.inputs = computed(() =>
      images.value.filter(({ kind, isUnreadable }) => kind !== 'collage' && !isUnreadable.value),
    );
    this.#look = signal({
      template: config.templates[0]!.code,
      margin: 0,
      gap: 8,
      radius: 0,
      background: config.colors[0]!,
      size: config.sizes[0]![0],
      isCustom: false,
    });
    this.look = this.#look;
    this.#made = signal({ key: '', settings: this.settings.peek() });
  }

  change(change: Partial<CollageLook>): void {
    this.#look.value = { ...this.#look.peek(), ...change };
  }

  /** Choosing the same template again resets the arrangement. */
  setTemplate(template: string): void {
    batch(() => {
      this.#arranged.value = undefined;
      this.change({ template });
    });
  }

  arrange(change: Partial<Arrangement>): void {
    this.#arranged.value = { key: this.key.peek(), now: { ...this.arrangement.peek(), ...change } };
  }

  /** Called when a collage was made with the present settings. */
  setMade(): void {
    this.#made.value = { key: this.key.peek(), settings: this.settings.peek() };
  }
}
