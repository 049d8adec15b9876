import { batch, computed, effect, type ReadonlySignal, signal } from '@preact/signals';
import type { SecureStorage } from '../../platform/secure-storage.ts';
import { SaveQueue } from '../../state/saving/save-queue.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { asJsonMap, decodeJson, type JsonObject } from '../../values/json.ts';
import { RatioState } from '../ratio/ratio-state.ts';
import { TemperatureState } from '../temperature/temperature-state.ts';

export type ToolTab = 'calendar' | 'temp' | 'ratio' | 'palette';

const settingsKey = 'mini_shooting_tools_v1';

interface PhotoToolsOptions {
  /** The tab that a link asks for; an unknown one is ignored. */
  readonly initialTab?: string;
  readonly withCalendar: boolean;
}

/** The tools, and their settings, which this phone keeps. */
export class PhotoToolsState extends ScreenState {
  readonly #storage: SecureStorage;
  readonly tabs: readonly ToolTab[];
  readonly #tab = signal<ToolTab>('temp');
  readonly tab: ReadonlySignal<ToolTab> = this.#tab;
  readonly temperature = new TemperatureState();
  readonly ratio = new RatioState();

  readonly #settings = computed(() =>
    JSON.stringify({
      tab: this.#tab.value,
      kelvin: this.temperature.keptKelvin.value,
      gels: this.temperature.gels.value,
      lights: this.ratio.keptLights.value,
      base: this.ratio.baseIndex.value,
      ambient: this.ratio.ambientText.value,
    }),
  );
  /**
   * The settings as this screen has last read or written them: another screen may have changed them since.
   */
  #stored: string | undefined;
  /** The last settings that need no saving. */
  #settled = '';
  /** Saves only the newest settings: a slider changes them sixty times a second. */
  readonly #saves: SaveQueue<string, string>;
  #isFollowed = false;
  readonly #restoresTab: boolean;

  constructor(storage: SecureStorage, { initialTab, withCalendar }: PhotoToolsOptions) {
    super();
    this.#storage = storage;
    this.#saves = new SaveQueue({
      save: (key, settings) => storage.write(key, settings),
      isSignedIn: () => true,
      pauseMs: 0,
    });
    this.tabs = withCalendar ? ['calendar', 'temp', 'ratio', 'palette'] : ['temp', 'ratio', 'palette'];
    this.#restoresTab = !initialTab && !withCalendar;
    this.#tab.value = this.tabs.find((tab) => tab === initialTab) ?? (withCalendar ? 'calendar' : 'temp');
  }

  selectTab(tab: ToolTab): void {
    this.#tab.value = tab;
  }

  /**
   * Reads the stored settings each time the screen comes to the front. Settings that the user changes while
   * this reads stay, and nothing is saved before the first read has ended. If the screen closes before that,
   * its changes are still saved.
   */
  async load(): Promise<void> {
    const { temperature, ratio } = this;
    const steps: readonly (readonly [ReadonlySignal<unknown>, (settings: JsonObject) => void])[] = [
      [this.#tab, ({ tab }) => this.#restoreTab(tab)],
      [temperature.kelvinText, ({ kelvin }) => temperature.restoreKelvin(kelvin)],
      [temperature.gels, ({ gels }) => temperature.restoreGels(gels)],
      [ratio.lights, ({ lights }) => ratio.restoreLights(lights)],
      [ratio.baseIndex, ({ base }) => ratio.restoreBase(base)],
      [ratio.ambientText, ({ ambient }) => ratio.restoreAmbient(ambient)],
    ];
    const before = steps.map(([value]) => value.peek());
    let stored: string | undefined;
    try {
      stored = await this.#storage.read(settingsKey);
    } catch {
      // Settings that can't be read must not be overwritten: nothing is saved until a later read succeeds.
      return;
    }
    const untouched = steps.filter(([value], index) => value.peek() === before[index]);
    const isNews = stored !== undefined && stored !== this.#stored && !this.#saves.waiting(settingsKey);
    batch(() => {
      if (isNews) {
        this.#stored = stored;
        const settings = asJsonMap(decodeJson(stored!));
        for (const [, restore] of untouched) restore(settings);
      }
      // A tab that a link has opened is not saved as the user's choice.
      if (untouched.length === steps.length) this.#settled = this.#settings.peek();
    });
    this.#followChanges();
  }

  #restoreTab(stored: unknown): void {
    const tab = this.tabs.find((one) => one === stored);
    if (tab && this.#restoresTab && !this.#isFollowed) this.#tab.value = tab;
  }

  #followChanges(): void {
    if (this.#isFollowed) return;
    this.#isFollowed = true;
    this.register(
      effect(() => {
        const settings = this.#settings.value;
        if (settings === this.#settled) return;
        this.#settled = settings;
        this.#stored = settings;
        this.#saves.saveSoon(settingsKey, settings);
      }),
    );
  }
}
