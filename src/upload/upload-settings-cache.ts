/*
 * Keeps for each user what the service says about uploading, and publishes it as one signal. A
 * refresh asks for the phone gate, the config and the preferences side by side, then for the
 * drafts, since the first two decide whether drafts are wanted. A part that fails keeps its former
 * value. Values can also be put in through `update`, and the end of an upload batch forces a new
 * refresh.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import { SettingsApi } from '../account/settings/settings-api.ts';
import type { UploadPreferences } from '../account/settings/upload-preferences.ts';
import type { AppScope } from '../app-scope.ts';
import type { ApiClient } from '../net/api-client.ts';
import { onChange } from '../state/on-change.ts';
import { perUser } from '../state/per-session.ts';
import { asJsonMap, textOrEmpty } from '../values/json.ts';
import { uploadQueueOf } from './queue/upload-queue-of.ts';
import type { UploadApi } from './upload-api.ts';
import { UploadConfig, UploadToolSwitches } from './upload-config.ts';
import type { DraftsSummary } from './upload-draft.ts';

const leastPauseMs = 20_000;

/** Whether the account may upload before a phone number is bound. */
export interface UploadPhoneGate {
  readonly isRequired: boolean;
  readonly isPhoneVerified: boolean;
  readonly maskedPhone: string;
}

export interface UploadSetup {
  readonly phoneGate: UploadPhoneGate | undefined;
  readonly config: UploadConfig | undefined;
  readonly preferences: UploadPreferences | undefined;
  readonly drafts: DraftsSummary | undefined;
}

const nothing: UploadSetup = {
  phoneGate: undefined,
  config: undefined,
  preferences: undefined,
  drafts: undefined,
};

/** Whether anything is to be asked before the first upload. */
export const needsSettingsPrompt = (preferences: UploadPreferences | undefined): boolean =>
  !!preferences &&
  (preferences.firstPromptNeeded || (preferences.locationPromptNeeded && preferences.photoLocationVisible));

export async function fetchPhoneGate(api: UploadApi): Promise<UploadPhoneGate> {
  const gate = await api.fetchPhoneGate();
  const phone = asJsonMap(gate.phone);
  return {
    isRequired: gate.required === true,
    isPhoneVerified: phone.verified === true,
    maskedPhone: textOrEmpty(phone.masked),
  };
}

export const fetchUploadConfig = async (api: UploadApi) => new UploadConfig(await api.fetchConfig());

/** What the upload page needs to know before it can start. Loaded early, so that the page opens at once. */
export class UploadSettingsCache {
  readonly #client: ApiClient;
  readonly #api: UploadApi;
  readonly #settings: SettingsApi;
  readonly #areToolsOn: () => boolean;
  readonly #setup = signal(nothing);
  readonly setup: ReadonlySignal<UploadSetup> = this.#setup;
  #lastRefreshAt: number | undefined;
  #refreshInFlight: Promise<void> | undefined;

  constructor(client: ApiClient, api: UploadApi, areToolsOn: () => boolean) {
    this.#client = client;
    this.#api = api;
    this.#settings = new SettingsApi(client);
    this.#areToolsOn = areToolsOn;
  }

  /**
   * If nothing was loaded before, this also starts the twenty-second pause, so a plain `refresh`
   * right after it sends nothing. Later calls don't prolong the pause.
   */
  update(known: Partial<UploadSetup>): void {
    this.#setup.value = { ...this.#setup.peek(), ...known };
    this.#lastRefreshAt ??= this.#client.clock.now();
  }

  /**
   * A running refresh is shared even with `force`, which only skips the test of age.
   */
  refresh({ force = false } = {}): Promise<void> {
    if (this.#refreshInFlight) return this.#refreshInFlight;
    // Before the first load the age comes out as infinity, which is never fresh; at exactly 20 000
    // ms it counts as old.
    const isFresh =
      this.#client.clock.now() - (this.#lastRefreshAt ?? Number.NEGATIVE_INFINITY) < leastPauseMs;
    if (isFresh && !force) return Promise.resolve();
    this.#refreshInFlight = this.#load().finally(() => {
      this.#refreshInFlight = undefined;
    });
    return this.#refreshInFlight;
  }

  async #load(): Promise<void> {
    // Taken before the first wait, so that the test below concerns the session in which the
    // requests began.
    const { session } = this.#client.tokens;
    const none = () => undefined;
    const [phoneGate, config, preferences] = await Promise.all([
      fetchPhoneGate(this.#api).catch(none),
      fetchUploadConfig(this.#api).catch(none),
      this.#settings.fetchUploadSettings().catch(none),
    ]);
    // Another user may have signed in: don't load their drafts here.
    if (session.over.aborted) return;
    // Read only after the replies, so that what `update` stored in the meantime can serve as the
    // fallback.
    const known = this.#setup.peek();
    const setup = {
      phoneGate: phoneGate ?? known.phoneGate,
      config: config ?? known.config,
      preferences: preferences ?? known.preferences,
    };
    // Without a config, new or known, no tool is on and no drafts are asked for.
    const canResume = new UploadToolSwitches(setup.config, this.#areToolsOn()).isOn('drafts_resume');
    const wantsDrafts = canResume && !setup.phoneGate?.isRequired;
    // A failed request keeps the former list, but a list that isn't wanted is dropped.
    const drafts = wantsDrafts ? await this.#api.listDrafts().catch(() => known.drafts) : undefined;
    this.#setup.value = { ...setup, drafts };
    // If all three failed, the time stays as it was, and the next refresh isn't held back by this
    // one.
    if (phoneGate || config || preferences) this.#lastRefreshAt = this.#client.clock.now();
  }
}

type UploadingApp = Pick<AppScope, 'account' | 'api' | 'deps' | 'session' | 'isGuest' | 'isNativeFeatureOn'>;

/** One cache for each user. After a finished batch it loads again, as the drafts have changed. */
export const uploadSettingsOf = perUser((app: UploadingApp, register) => {
  // The cache shares the queue's UploadApi, because `fetchConfig` also sets the direct route and
  // the watermark mode on that one instance, for whatever it submits later.
  const queue = uploadQueueOf(app);
  const cache = new UploadSettingsCache(app.api, queue.api, () => app.isNativeFeatureOn('upload_tools'));
  register(
    onChange(queue.batch.hasActiveItems, (isActive) => {
      if (!isActive && !app.isGuest.peek()) void cache.refresh({ force: true });
    }),
  );
  return cache;
});
