import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { SettingsApi } from '../../account/settings/settings-api.ts';
import type { UploadPreferences } from '../../account/settings/upload-preferences.ts';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { generalFailure } from '../../state/page-state.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { loadTagTree } from '../../state/tag-catalogue.ts';
import { showUploadSettingsPrompt } from '../gates/upload-settings-prompt.ts';
import { uploadQueueOf } from '../queue/upload-queue-of.ts';
import { type UploadConfig, UploadToolSwitches } from '../upload-config.ts';
import {
  fetchPhoneGate,
  fetchUploadConfig,
  needsSettingsPrompt,
  type UploadPhoneGate,
  uploadSettingsOf,
} from '../upload-settings-cache.ts';
import { DraftResuming } from './draft-resuming.ts';

/**
 * What the page needs before pictures can be added: limits, tags, unfinished uploads, the account's settings.
 */
export class PageSetup extends ScreenState {
  readonly #app: AppScope;
  readonly #queue;
  readonly #settings;
  readonly drafts: DraftResuming;
  readonly #phoneGate = signal<UploadPhoneGate | undefined>(undefined);
  readonly phoneGate: ReadonlySignal<UploadPhoneGate | undefined> = this.#phoneGate;
  readonly #isLoading = signal(true);
  readonly isLoading: ReadonlySignal<boolean> = this.#isLoading;
  readonly #loadError = signal('');
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  #preferences: UploadPreferences | undefined;
  #lastLoad: Promise<void> = Promise.resolve();
  #wasAskedForSettings = false;

  constructor(app: AppScope) {
    super();
    this.#app = app;
    this.#queue = uploadQueueOf(app);
    this.#settings = uploadSettingsOf(app);
    this.drafts = new DraftResuming(this.#queue, this.#settings);
    const { config, phoneGate, preferences } = this.#settings.setup.peek();
    this.#queue.batch.takeKnownConfig(config);
    this.#phoneGate.value = phoneGate;
    this.#preferences = preferences;
    this.register(app.deps.lifecycle.onResumed(() => void this.refresh()));
  }

  readonly tools = computed(() =>
    this.#toolsOf(this.#queue.batch.config.value ?? this.#settings.setup.value.config),
  );

  #toolsOf(config: UploadConfig | undefined): UploadToolSwitches {
    return new UploadToolSwitches(config, this.#app.isNativeFeatureOn('upload_tools'));
  }

  get isGateClosed(): boolean {
    return this.#phoneGate.peek()?.isRequired === true;
  }

  /** `goOn` runs after the loading. Its failures show as errors of the page, too. */
  load(goOn: () => Promise<void>): void {
    this.#lastLoad = this.#load(() => this.#fetch(), goOn);
  }

  /** Unfinished uploads may have tags that another phone has created since the tags were loaded. */
  async loadTagsOfDrafts(): Promise<void> {
    const tree = this.#queue.batch.tagTree.peek();
    const tagIds = this.drafts.pending.peek().flatMap((left) => left.tagIds);
    if (!tree || tree.hasAll(tagIds)) return;
    this.#lastLoad = this.#load(async () => {
      const newTree = await loadTagTree(this.#app.api, { force: true });
      if (this.isShown) this.#queue.batch.setTagTree(newTree);
    });
    await this.#lastLoad;
  }

  async #load(fetch: () => Promise<void>, goOn = async () => {}): Promise<void> {
    batch(() => {
      this.#isLoading.value = true;
      this.#loadError.value = '';
    });
    try {
      await fetch();
      this.#isLoading.value = false;
      if (this.isShown) await goOn();
    } catch (error) {
      if (!this.isShown) return;
      batch(() => {
        this.#isLoading.value = false;
        this.#loadError.value = error instanceof ApiError ? error.message : generalFailure;
      });
      if (!(error instanceof ApiError)) throw error;
      await this.#app.handleApiErrorWithRecovery(error, { returnTo: '/upload' });
    }
  }

  async #fetch(): Promise<void> {
    const { api } = this.#queue;
    const settings = new SettingsApi(this.#app.api);
    const [phoneGate, config, tagTree, preferences] = await Promise.all([
      fetchPhoneGate(api),
      fetchUploadConfig(api),
      loadTagTree(this.#app.api),
      // If the settings can't be loaded, the user is just not asked about them.
      this.#wasAskedForSettings ? this.#preferences : settings.fetchUploadSettings().catch(() => undefined),
    ]);
    // Somebody else may have signed in since.
    if (!this.isShown) return;
    if (!this.#wasAskedForSettings) this.#preferences = preferences;
    this.#settings.update({ phoneGate, config, preferences: this.#preferences });
    batch(() => {
      this.#phoneGate.value = phoneGate;
      this.#queue.batch.prepare(config, tagTree, this.#toolsOf(config).isEnabled);
    });
    if (!phoneGate.isRequired) await this.#redetect();
  }

  /** Resolves when the setup is loaded or has failed. */
  async wait(): Promise<void> {
    if (this.#isLoading.peek()) await this.#lastLoad;
  }

  async askForSettings(): Promise<void> {
    const preferences = this.#preferences;
    if (this.#wasAskedForSettings || !preferences || !needsSettingsPrompt(preferences)) return;
    this.#wasAskedForSettings = true;
    const asked = { ...preferences, firstPromptNeeded: false, locationPromptNeeded: false };
    this.#preferences = asked;
    this.#settings.update({ preferences: asked });
    // If the user has answered on another phone since, asking again would overwrite that with old values.
    const now = await new SettingsApi(this.#app.api).fetchUploadSettings().catch(() => preferences);
    if (!this.isShown || !needsSettingsPrompt(now)) return;
    if (!(await showUploadSettingsPrompt(this.#app, now, this.closed)) || !this.isShown) return;
    // The loading may end with this very question: wait for the rest of it.
    await this.wait();
    if (!this.isShown) return;
    // New pictures begin with the settings that were just chosen.
    await this.#refreshConfig();
  }

  async #refreshConfig(): Promise<void> {
    const { api, batch } = this.#queue;
    const before = batch.items.peek();
    const former = batch.config.peek();
    const config = await fetchUploadConfig(api).catch(() => undefined);
    const tagTree = batch.tagTree.peek();
    if (!config || !tagTree || !this.isShown) return;
    this.#settings.update({ config });
    batch.prepare(config, tagTree, this.#toolsOf(config).isEnabled);
    if (!former?.shootingParamsPublicDefault || config.shootingParamsPublicDefault) return;
    // Photos that were added during the request would still publish their camera settings.
    for (const item of batch.items.peek())
      if (!before.includes(item)) this.#queue.editItem(item, { shootingParamsPublic: false });
  }

  /** Loads settings and drafts again, as another phone may have changed them. Runs in the background. */
  async refresh(): Promise<void> {
    if (this.#isLoading.peek() || this.#loadError.peek() || this.isGateClosed) return;
    await Promise.all([this.#refreshConfig(), this.#redetect()]);
  }

  async #redetect(): Promise<void> {
    if (this.tools.peek().isOn('drafts_resume')) await this.drafts.redetect().catch(() => {});
  }

  get canResume(): boolean {
    return this.tools.peek().isOn('drafts_resume') && this.drafts.hasAny.peek();
  }

  /** True unless the service still asks for a phone number. */
  async checkPhoneGate(): Promise<boolean> {
    const phoneGate = await fetchPhoneGate(this.#queue.api).catch(() => undefined);
    if (this.isShown) {
      this.#settings.update({ phoneGate });
      this.#phoneGate.value = phoneGate;
    }
    // Without a reply, try: the service refuses again if a number is still missing.
    return !phoneGate?.isRequired;
  }
}
