import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { isSameValue } from '../../state/merge-rows.ts';
import { isStackLayout } from '../collage/collage-layout.ts';
import { type CollageSettings, untouched } from '../collage/collage-settings.ts';
import type { EditorConfig } from './editor-config.ts';
import type { EditorImage } from './editor-image.ts';

export type CollageLook = Omit<CollageSettings, 'cells' | 'transforms'> & {
  /** The background was picked beside the usual colours. */
  readonly isCustom: boolean;
};

/** Which picture lies where in which cell. */
type Arrangement = Pick<CollageSettings, 'cells' | 'transforms'>;

/** The collage that can be made of the pictures as they are: it stays while the user is at another step. */
export class CollageDraft {
  readonly #config: EditorConfig;
  readonly #look: Signal<CollageLook>;
  readonly look: ReadonlySignal<CollageLook>;
  /** All that are no collages; what can't be read is left out. */
  readonly inputs: ReadonlySignal<readonly EditorImage[]>;
  readonly template = computed(() => {
    const { templates } = this.#config;
    return templates.find(({ code }) => code === this.look.value.template) ?? templates[0]!;
  });
  /** The cells and the pictures for them: with others an arrangement makes no sense. */
  readonly key = computed(() =>
    [this.template.value.code, ...this.inputs.value.map(({ id }) => id)].join(','),
  );
  /** As the user has arranged them, with what they were arranged for. */
  readonly #arranged = signal<{ readonly key: string; readonly now: Arrangement } | undefined>(undefined);
  /** One picture after the other. */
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
  /** What the last collage was made with; before the first one, what the user has found. */
  readonly #made: Signal<{ readonly key: string; readonly settings: CollageSettings }>;
  /** The user has set or arranged something that no collage has yet. */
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

  /** Also when it is the same one: its cells are filled anew. */
  setTemplate(template: string): void {
    batch(() => {
      this.#arranged.value = undefined;
      this.change({ template });
    });
  }

  arrange(change: Partial<Arrangement>): void {
    this.#arranged.value = { key: this.key.peek(), now: { ...this.arrangement.peek(), ...change } };
  }

  /** A collage has been made of it as it is. */
  setMade(): void {
    this.#made.value = { key: this.key.peek(), settings: this.settings.peek() };
  }
}
