import { computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { codesOf } from '../../state/cities.ts';
import type { JsonObject } from '../../values/json.ts';
import type { Region, RegionSettings } from '../editors/regions.ts';
import { type ConsentKind, consentKinds } from './consent-kinds.ts';
import {
  type HandleStatus,
  type PrivacyGrants,
  type ProfileSettings,
  parseProfileSettings,
} from './profile-settings.ts';
import type { ContactSettings, SignedInDevice } from './security-records.ts';
import { SettingsApi } from './settings-api.ts';
import {
  type SettingsFrameApp,
  SettingsFrameState,
  type SettingsResult,
  type SettingsView,
} from './settings-frame-state.ts';
import { tellSettingsChanged } from './settings-news.ts';
import { type UploadPreferences, type UploadSettings, uploadText } from './upload-preferences.ts';

type SettingsApp = SettingsFrameApp & Pick<AppScope, 'account'>;

/** The records behind the settings, each with its request. */
type RecordLoads = Readonly<
  Record<'settings' | 'handle' | 'regions' | 'appearance' | 'uploads' | 'consents', () => Promise<void>>
>;

/**
 * All that the settings show of the account. Controls whose record is `undefined`, as it wasn't read, are
 * disabled.
 */
export class SettingsPageState extends SettingsFrameState {
  readonly #api: SettingsApi;
  readonly #tokens: SettingsApp['api']['tokens'];
  readonly #account: SettingsApp['account'];
  readonly #profileSettings = signal<ProfileSettings | undefined>(undefined);
  readonly #handleStatus = signal<HandleStatus | undefined>(undefined);
  readonly #regionSettings = signal<RegionSettings | undefined>(undefined);
  readonly #languageCode = signal<string | undefined>(undefined);
  readonly #uploadPreferences = signal<UploadPreferences | undefined>(undefined);
  readonly #privacyGrants = signal<PrivacyGrants | undefined>(undefined);
  readonly #consentTexts = signal<PrivacyGrants['texts']>({});
  /** A name saved here. It shows instead of that in the account `over` until the account is read again. */
  readonly #newName = signal<{ readonly name: string; readonly over: unknown } | undefined>(undefined);
  readonly #contactSettings = signal<ContactSettings | undefined>(undefined);
  readonly #devices = signal<readonly SignedInDevice[] | undefined>(undefined);
  readonly #asked = new Set<string>();
  readonly #isIncomplete = signal(false);
  /** Something could not be read. */
  readonly isIncomplete: ReadonlySignal<boolean> = this.#isIncomplete;
  /** The loads that have ended well. */
  readonly #known = new Map<string, () => Promise<void>>();
  #lastSave: Promise<unknown> = Promise.resolve();

  readonly profileSettings: ReadonlySignal<ProfileSettings | undefined> = this.#profileSettings;
  readonly handleStatus: ReadonlySignal<HandleStatus | undefined> = this.#handleStatus;
  readonly regionSettings: ReadonlySignal<RegionSettings | undefined> = this.#regionSettings;
  readonly languageCode: ReadonlySignal<string | undefined> = this.#languageCode;
  readonly uploadPreferences: ReadonlySignal<UploadPreferences | undefined> = this.#uploadPreferences;
  readonly privacyGrants: ReadonlySignal<PrivacyGrants | undefined> = this.#privacyGrants;
  /** Those of the first load: labels don't change under the user's finger. */
  readonly consentTexts: ReadonlySignal<PrivacyGrants['texts']> = this.#consentTexts;
  readonly contactSettings: ReadonlySignal<ContactSettings | undefined> = this.#contactSettings;
  readonly devices: ReadonlySignal<readonly SignedInDevice[] | undefined> = this.#devices;
  readonly displayName: ReadonlySignal<string>;

  readonly #loads: RecordLoads = {
    settings: () => this.#read('settings', this.#profileSettings, () => this.#api.fetchProfileSettings()),
    handle: () => this.#read('handle', this.#handleStatus, () => this.#api.fetchHandleStatus()),
    regions: () => this.#read('regions', this.#regionSettings, () => this.#api.fetchActiveRegions()),
    appearance: () =>
      this.#read('appearance', this.#languageCode, async () => (await this.#api.fetchAppearance()) ?? 'zh'),
    uploads: () => this.#read('uploads', this.#uploadPreferences, () => this.#api.fetchUploadSettings()),
    consents: () =>
      this.#read('consents', this.#privacyGrants, async () => {
        const grants = await this.#api.fetchConsents();
        if (!this.#privacyGrants.value) this.#consentTexts.value = grants.texts;
        return grants;
      }),
  };

  constructor(app: SettingsApp, onClose: (result: SettingsResult) => void, first?: SettingsView) {
    super(app, onClose, first);
    this.#api = new SettingsApi(app.api);
    this.#tokens = app.api.tokens;
    this.#account = app.account;
    this.displayName = computed(() => {
      const [account, renamed] = [app.account.value, this.#newName.value];
      return renamed?.over === account ? (renamed?.name ?? '') : (account?.displayName ?? '');
    });
  }

  async loadAll(): Promise<void> {
    await Promise.all(Object.entries(this.#loads).map(([name, load]) => this.#loadOnce(name, load)));
  }

  /** What failed is asked for again when the next view opens, or the network is back. */
  async #loadOnce(name: string, load: () => Promise<void>): Promise<void> {
    if (this.#asked.has(name)) return;
    this.#asked.add(name);
    let isThere = false;
    try {
      isThere = await this.runGuarded(load);
    } finally {
      if (isThere) this.#known.set(name, load);
      else {
        this.#asked.delete(name);
        this.#isIncomplete.value = true;
      }
    }
  }

  override openView(view: SettingsView): void {
    super.openView(view);
    this.loadMissing();
  }

  /** Loads what failed before, and what only the shown view needs. */
  loadMissing(): void {
    this.showError('');
    this.#isIncomplete.value = false;
    void this.loadAll();
    if (this.currentView.value !== 'account') return;
    void this.#loadOnce('devices', () => this.#fetchDevices());
    void this.#loadOnce('contacts', () => this.#fetchContacts());
  }

  retry(isTapped: boolean): void {
    if (isTapped) this.askAgain();
    this.loadMissing();
  }

  /**
   * Reads everything again, as another page or phone may have changed it. What can't be read stays as it was.
   */
  async comeBack(): Promise<void> {
    const known = [...this.#known.values()];
    this.loadMissing();
    await Promise.allSettled(known.map((load) => load()));
  }

  /** Only the newest read of a record counts, and none from before a save. No save waits for one. */
  async #read<T>(name: string, shown: Signal<T | undefined>, fetch: () => Promise<T>): Promise<void> {
    const answer = await this.newest(name, fetch);
    if (answer !== undefined) shown.value = answer;
  }

  #fetchDevices(): Promise<void> {
    return this.#read('devices', this.#devices, () => this.#api.fetchDevices());
  }

  #fetchContacts(): Promise<void> {
    return this.#read('contacts', this.#contactSettings, () => this.#api.fetchContactSettings());
  }

  // Saves of the editors, which show their failures themselves.

  async updateDisplayName(name: string): Promise<void> {
    // Before the request, as the name may change even if the reply is lost.
    this.noteChange(true);
    await this.#api.updateDisplayName(name);
    this.#newName.value = { name, over: this.#account.peek() };
  }

  async changeHandle(handle: string): Promise<void> {
    try {
      await this.#save('handle', async () => {
        const saved = await this.#api.changeHandle(handle);
        this.#show('handle', this.#handleStatus, saved, (known) => ({ ...known, handle }));
      });
    } catch (error) {
      if (!(error instanceof ApiError) || error.code !== 'handle_too_soon') throw error;
      // The answer to an earlier try may have been lost: then the handle is the wanted one already.
      const status = await this.#api.fetchHandleStatus();
      this.#handleStatus.value = status;
      if (status.handle !== handle) throw error;
    }
    this.noteChange(true);
  }

  async updateProfile(change: JsonObject): Promise<void> {
    await this.#save('settings', async () => {
      // Also when no answer came: it may have been stored all the same.
      const saved = await this.#api.updateProfileSettings(change).finally(tellSettingsChanged);
      this.#show('settings', this.#profileSettings, saved, (known) =>
        parseProfileSettings({ settings: change }, known),
      );
    });
    this.noteChange();
  }

  async saveRegions(regions: readonly Region[], isPublic: boolean): Promise<void> {
    await this.#save('regions', async () => {
      const saved = await this.#api.saveActiveRegions(codesOf(regions), isPublic);
      this.#show('regions', this.#regionSettings, saved, (known) => ({ ...known, regions, isPublic }));
    });
    this.noteChange();
  }

  /**
   * Saves one after the other: each reply holds the whole record, and a late one would undo a newer change on
   * the page. After a lost reply the record is read again.
   */
  async #save(record: keyof RecordLoads, save: () => Promise<void>): Promise<void> {
    try {
      await this.#inTurn(save);
    } catch (error) {
      if (error instanceof ApiError && error.fate === 'unknown' && this.isShown) {
        this.#asked.delete(record);
        void this.#loadOnce(record, this.#loads[record]);
      }
      throw error;
    }
  }

  /** Shows the saved record. Where the reply left it out, that is what was sent, until the record has been read. */
  #show<T>(
    record: keyof RecordLoads,
    shown: Signal<T | undefined>,
    saved: T | undefined,
    withSent: (known: T) => T,
  ): void {
    // Aborts a read that is under way: its older answer would undo the change.
    void this.newest(record, async () => undefined);
    const known = shown.peek();
    shown.value = saved ?? (known && withSent(known));
    // The change itself is done, so a failure of this read is not shown.
    if (!saved) void this.#loads[record]().catch(() => {});
  }

  #inTurn(request: () => Promise<void>): Promise<void> {
    const { session } = this.#tokens;
    const answer = this.#lastSave.then(() => {
      // Somebody else may have signed in since.
      session.throwIfOver();
      return request();
    });
    this.#lastSave = answer.catch(() => {});
    return answer;
  }

  // Saves of the controls on this page.

  async saveSettings(key: string, change: JsonObject, wanted: unknown): Promise<void> {
    if (await this.saveOnce(key, wanted, () => this.updateProfile(change))) this.showMessage('已保存');
  }

  async setConsent(kind: ConsentKind, granted: boolean): Promise<void> {
    const isSaved = await this.saveOnce(kind, granted, () =>
      this.#save('consents', async () => {
        const saved = await this.#api.setConsent(kind, granted);
        this.#show('consents', this.#privacyGrants, saved, (known) => ({
          ...known,
          [consentKinds[kind].grant]: granted,
        }));
      }),
    );
    if (isSaved) this.showMessage(consentKinds[kind].saved[granted ? 0 : 1]);
  }

  async clearHistory(): Promise<void> {
    const isCleared = await this.saveOnce('history', undefined, () => this.#api.clearHistory());
    if (isCleared) this.showMessage('浏览历史已清空');
  }

  async saveLanguage(code: string): Promise<void> {
    const isSaved = await this.saveOnce('lang', code, () =>
      this.#save('appearance', async () => {
        this.#show('appearance', this.#languageCode, await this.#api.setLanguage(code), () => code);
        this.noteChange();
      }),
    );
    if (isSaved) this.showMessage('已保存');
  }

  async saveUploadSetting(change: Partial<UploadSettings>): Promise<void> {
    const [[key = '', wanted] = []] = Object.entries(change);
    const isSaved = await this.saveOnce(key, wanted, () =>
      this.#save('uploads', async () => {
        const saved = await this.#api.saveUploadSettings(change, this.#uploadPreferences.value?.texts);
        this.#show('uploads', this.#uploadPreferences, saved, (known) => ({
          ...known,
          settings: { ...known.settings, ...change },
        }));
      }),
    );
    if (isSaved) this.showMessage(uploadText(this.#uploadPreferences.value, 'saved'));
  }

  async signOutOtherDevices(): Promise<void> {
    let count = 0;
    const isDone = await this.saveOnce('devices-out', undefined, async () => {
      count = await this.#api.signOutOtherDevices();
    });
    if (!isDone) return;
    this.showMessage(count < 1 ? '没有其他登录的设备' : `已退出其他 ${count} 台设备`);
    this.#devices.value = this.#devices.value?.filter(({ isCurrent }) => isCurrent);
    // They are signed out, so a failure of this read is not shown.
    await this.#fetchDevices().catch(() => {});
  }
}
