/*
 * Holds the focus levels on the screen and saves changes to them in the background. Loading sets
 * the config, the levels and the base for merging in one go. A change shows at once and then waits
 * in the save queue, which hands it to `#send`; there it is merged with what the service holds by
 * then.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { saveChanges } from '../../../state/saving/save-changes.ts';
import { SaveQueue } from '../../../state/saving/save-queue.ts';
import { ScreenState } from '../../../state/screen-state.ts';
import { type JsonObject, textOrEmpty } from '../../../values/json.ts';
import type { PublishApi } from '../publish-api.ts';
import { type FocusLevels, matchingFocusPreset, readFocusLevels, savedFocusLevels } from './focus-levels.ts';

type FocusApi = Pick<PublishApi, 'client' | 'fetchFocusConfig' | 'saveFocus'>;

/**
 * What the AI's texts emphasise. The service keeps these settings; until they are loaded, nothing is offered.
 */
export class FocusChoice extends ScreenState {
  readonly #api: FocusApi;
  readonly #config = signal<JsonObject | undefined>(undefined);
  readonly config: ReadonlySignal<JsonObject | undefined> = this.#config;
  readonly #levels = signal<FocusLevels>({});
  readonly levels: ReadonlySignal<FocusLevels> = this.#levels;
  /**
   * Derived from the levels, not stored: levels set one by one that happen to equal a preset
   * select it, and others leave no preset selected.
   */
  readonly preset = computed(() => matchingFocusPreset(this.config.value ?? {}, this.levels.value));
  readonly presetCode = computed(() => textOrEmpty(this.preset.value?.code));
  readonly #isOpen = signal(false);
  /** Whether the levels of the single aspects are shown. */
  readonly isOpen: ReadonlySignal<boolean> = this.#isOpen;
  readonly #saves: SaveQueue<'focus', FocusLevels>;
  /** The levels before the changes that are still to be saved. */
  #shown: FocusLevels = {};

  constructor(api: FocusApi, isSignedIn: () => boolean) {
    super();
    this.#api = api;
    this.#saves = new SaveQueue({ save: (_key, levels) => this.#send(levels), isSignedIn });
  }

  async load(): Promise<void> {
    // Once loaded, the config isn't fetched again, so a later call can't overwrite levels the user
    // has changed. Without a config the next call tries again.
    if (this.#config.peek()) return;
    const config = await this.newestIfAny('focus', (signal) => this.#api.fetchFocusConfig(signal));
    if (!config) return;
    // Batched, so that nothing is drawn with the new config and the old, empty levels.
    batch(() => {
      this.#config.value = config;
      this.#levels.value = savedFocusLevels(config);
      this.#shown = this.#levels.value;
    });
  }

  toggle(): void {
    this.#isOpen.value = !this.#isOpen.peek();
  }

  /** Takes over a preset, which sets every aspect: nothing is merged with changes of another phone. */
  choose(levels: FocusLevels): void {
    // With an empty base every level counts as changed, even one that equals the level before.
    this.#shown = {};
    this.#save(levels);
  }

  setLevel(aspect: string, level: number): void {
    // A new object is needed: a signal doesn't notice a change inside the old one.
    this.#save({ ...this.#levels.peek(), [aspect]: level });
  }

  #save(levels: FocusLevels): void {
    this.#levels.value = levels;
    this.#saves.saveSoon('focus', levels);
  }

  async #send(typed: FocusLevels): Promise<void> {
    await saveChanges({
      client: this.#api.client,
      typed,
      shown: this.#shown,
      // Reads afresh at the time of saving, and takes just the user's own levels, without the
      // defaults that `load` may show.
      read: async () => readFocusLevels((await this.#api.fetchFocusConfig()).focus),
      write: (levels) => {
        // Matched against the merged levels, as a change from another phone can make or break the
        // match with a preset.
        const preset = matchingFocusPreset(this.#config.peek() ?? {}, levels);
        return this.#api.saveFocus(levels, textOrEmpty(preset?.code));
      },
    });
    // Not reached if saving throws: the old base then stays, and the unsaved levels still differ
    // from it at the next attempt.
    this.#shown = typed;
  }
}
