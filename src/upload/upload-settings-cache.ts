import { batch, type ReadonlySignal, signal } from '@preact/signals';
import { SettingsApi } from '../account/settings/settings-api.ts';
import type { UploadPreferences } from '../account/settings/upload-preferences.ts';
import type { AppScope } from '../app-scope.ts';
import type { ApiClient } from '../net/api-client.ts';
import { asJsonMap, textOrEmpty } from '../net/json.ts';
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

/** What the upload page needs to know before it can start: asked for early, so that it opens at once. */
export class UploadSettingsCache {
  readonly #api: UploadApi;
  readonly #settings: SettingsApi;
  readonly #areToolsOn: () => boolean;
  readonly #now: () => number;
  readonly #setup = signal(nothing);
  readonly setup: ReadonlySignal<UploadSetup> = this.#setup;
  #lastRefreshAt: number | undefined;
  #refreshInFlight: Promise<void> | undefined;
  #generation = 0;

  constructor(client: ApiClient, api: UploadApi, areToolsOn: () => boolean) {
    this.#api = api;
    this.#settings = new SettingsApi(client);
    this.#areToolsOn = areToolsOn;
    this.#now = () => client.clock.now();
  }

  /** Keeps what is given of it. */
  update(known: Partial<UploadSetup>): void {
    this.#setup.value = { ...this.#setup.peek(), ...known };
    this.#lastRefreshAt ??= this.#now();
  }

  refresh({ force = false } = {}): Promise<void> {
    if (this.#refreshInFlight) return this.#refreshInFlight;
    const isFresh = this.#now() - (this.#lastRefreshAt ?? Number.NEGATIVE_INFINITY) < leastPauseMs;
    if (isFresh && !force) return Promise.resolve();
    const load = this.#load().finally(() => {
      if (this.#refreshInFlight === load) this.#refreshInFlight = undefined;
    });
    this.#refreshInFlight = load;
    return load;
  }

  async #load(): Promise<void> {
    const generation = this.#generation;
    const isOver = () => this.#generation !== generation;
    const none = () => undefined;
    const [phoneGate, config, preferences] = await Promise.all([
      fetchPhoneGate(this.#api).catch(none),
      fetchUploadConfig(this.#api).catch(none),
      this.#settings.fetchUploadSettings().catch(none),
    ]);
    if (isOver()) return;
    const known = this.#setup.peek();
    const setup = {
      phoneGate: phoneGate ?? known.phoneGate,
      config: config ?? known.config,
      preferences: preferences ?? known.preferences,
    };
    const canResume = new UploadToolSwitches(setup.config, this.#areToolsOn()).isOn('drafts_resume');
    const wantsDrafts = canResume && !setup.phoneGate?.isRequired;
    const drafts = wantsDrafts ? await this.#api.listDrafts().catch(() => known.drafts) : undefined;
    if (isOver()) return;
    this.#setup.value = { ...setup, drafts };
    if (phoneGate || config || preferences) this.#lastRefreshAt = this.#now();
  }

  /** Somebody else may sign in: nothing that is still on its way counts any more. */
  reset(): void {
    batch(() => {
      this.#generation++;
      this.#refreshInFlight = undefined;
      this.#lastRefreshAt = undefined;
      this.#setup.value = nothing;
    });
  }
}

const caches = new WeakMap<ApiClient, UploadSettingsCache>();

type UploadingApp = Pick<AppScope, 'account' | 'api' | 'deps' | 'session' | 'isGuest' | 'isNativeFeatureOn'>;

/** The one of the app. Once a batch has gone out, it asks again: other drafts are left then. */
export function uploadSettingsOf(app: UploadingApp): UploadSettingsCache {
  const known = caches.get(app.api);
  if (known) return known;
  const queue = uploadQueueOf(app);
  const cache = new UploadSettingsCache(app.api, queue.api, () => app.isNativeFeatureOn('upload_tools'));
  caches.set(app.api, cache);
  let session = app.session.peek();
  app.session.subscribe((now) => {
    if (now !== session) cache.reset();
    session = now;
  });
  let wasActive = false;
  queue.batch.hasActiveItems.subscribe((isActive) => {
    if (wasActive && !isActive && !app.isGuest.peek()) void cache.refresh({ force: true });
    wasActive = isActive;
  });
  return cache;
}
