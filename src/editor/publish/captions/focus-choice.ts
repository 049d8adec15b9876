import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { JsonObject } from '../../../net/api-error.ts';
import { textOrEmpty } from '../../../net/json.ts';
import { SaveQueue } from '../../../state/save-queue.ts';
import { ScreenState } from '../../../state/screen-state.ts';
import type { PublishApi } from '../publish-api.ts';
import { type FocusLevels, matchingFocusPreset, savedFocusLevels } from './focus-levels.ts';

/** What the AI's texts dwell on. The service keeps it; without an answer from there nothing is offered. */
export class FocusChoice extends ScreenState {
  readonly #api: Pick<PublishApi, 'fetchFocusConfig' | 'saveFocus'>;
  readonly #config = signal<JsonObject | undefined>(undefined);
  readonly config: ReadonlySignal<JsonObject | undefined> = this.#config;
  readonly #levels = signal<FocusLevels>({});
  readonly levels: ReadonlySignal<FocusLevels> = this.#levels;
  readonly preset = computed(() => matchingFocusPreset(this.config.value ?? {}, this.levels.value));
  readonly presetCode = computed(() => textOrEmpty(this.preset.value?.code));
  readonly #isOpen = signal(false);
  /** Each aspect can be set by itself. */
  readonly isOpen: ReadonlySignal<boolean> = this.#isOpen;
  readonly #saves: SaveQueue<'focus', readonly [FocusLevels, string]>;

  constructor(api: Pick<PublishApi, 'fetchFocusConfig' | 'saveFocus'>, isSignedIn: () => boolean) {
    super();
    this.#api = api;
    this.#saves = new SaveQueue({ save: (_key, choice) => api.saveFocus(...choice), isSignedIn });
  }

  async load(): Promise<void> {
    if (this.#config.peek()) return;
    const config = await this.newestIfAny('focus', (signal) => this.#api.fetchFocusConfig(signal));
    if (!config) return;
    batch(() => {
      this.#config.value = config;
      this.#levels.value = savedFocusLevels(config);
    });
  }

  toggle(): void {
    this.#isOpen.value = !this.#isOpen.peek();
  }

  save(levels: FocusLevels): void {
    this.#levels.value = levels;
    this.#saves.saveSoon('focus', [levels, this.presetCode.peek()]);
  }

  setLevel(aspect: string, level: number): void {
    this.save({ ...this.#levels.peek(), [aspect]: level });
  }
}
