import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { AccountSummary, OpenRouteOptions, SignInResult } from '../app-scope.ts';
import { ApiClient } from '../net/api-client.ts';
import { ApiError, connectionFailed } from '../net/api-error.ts';
import { appVersion } from '../net/app-version.ts';
import { type GuestPrompts, parseGuestPrompts } from '../net/guest-prompts.ts';
import { validateInAppPath } from '../net/in-app-path.ts';
import { ServiceHosts } from '../net/service-hosts.ts';
import { offersUpdate, parseStartupConfig, type StartupConfig } from '../net/startup-config.ts';
import { TokenStore } from '../net/token-store.ts';
import type { AppDependencies } from '../platform/dependencies.ts';
import { parseUrl } from '../platform/parse-url.ts';
import { dropDraftsOfOthers } from '../state/draft-store.ts';
import { asJsonMap, type JsonObject } from '../values/json.ts';
import { AccountState } from './account-state.ts';
import { LeftBehind } from './left-behind.ts';
import { KeptLink } from './navigation/kept-link.ts';
import { isAccountStep } from './navigation/links.ts';
import { consentKey, LastVisit, type NextStage } from './startup/last-visit.ts';

export type AppStage = 'starting' | 'consent' | 'checking' | 'offline' | 'updateRequired' | 'login' | 'main';

/** Opens in-app paths. The main screen sets it for as long as it exists. */
export interface PathOpener {
  openRoute(path: string, options?: OpenRouteOptions): void;
  openPath(path: string): void;
  /**
   * Opens one of the account's own pages over what is shown, and resolves when it has closed; `undefined` for
   * any other path.
   */
  openAccountPage(path: string): Promise<void> | undefined;
  /** Whether that path's page or screen is still there, be it under others. */
  isOpen(path: string): boolean;
  /** Handles back when nothing over the main screen has done so. */
  back(): void;
}

/**
 * Leads a user who has just signed in through the steps that the service asks for first. Gives the path to
 * open then; `undefined` when they have left a step undone.
 */
type GoThroughSteps = () => Promise<string | undefined>;

const lowDataKey = 'low_data_v1';

/** Browsers write changed cookies to the disk only every half minute. */
const cookiesReturnMs = 60_000;

/** A browser in which all cookies are blocked keeps nothing else either. */
const storageRefused = () =>
  new ApiError(
    0,
    'storage',
    '浏览器不为这个页面保存任何数据。请在浏览器的设置里允许网站数据（Cookie），再重新加载。',
  );

/**
 * Decides what the app shows: from the first start over consent and sign-in to the main screen, and back
 * when a session ends. Lives as long as the app.
 */
export class AppController {
  readonly deps: AppDependencies;
  readonly api: ApiClient;
  readonly accounts: AccountState;
  readonly lastVisit: LastVisit;
  /** Private ones may be among the pictures that this phone keeps. */
  readonly formerPictures: LeftBehind;
  readonly #formerCookies: LeftBehind;

  readonly #stage = signal<AppStage>('starting');
  readonly #beginsUnseen = signal(false);
  readonly #mainScreen = signal(0);
  readonly #session = signal(0);
  readonly #config = signal<StartupConfig | undefined>(undefined);
  readonly #isGuest = signal(false);
  readonly #lowDataMode = signal(false);
  readonly #guestPrompts = signal<GuestPrompts>(parseGuestPrompts({}));
  readonly stage: ReadonlySignal<AppStage> = this.#stage;
  /** The main screen is drawn hidden while the app starts, from what the last visit has left on the phone. */
  readonly beginsUnseen: ReadonlySignal<boolean> = this.#beginsUnseen;
  /** Changes when the main screen has to begin anew. */
  readonly mainScreen: ReadonlySignal<number> = this.#mainScreen;
  /** Rises at each sign-in and each end of a session. */
  readonly session: ReadonlySignal<number> = this.#session;
  readonly config: ReadonlySignal<StartupConfig | undefined> = this.#config;
  readonly isGuest: ReadonlySignal<boolean> = this.#isGuest;
  readonly lowDataMode: ReadonlySignal<boolean> = this.#lowDataMode;
  readonly guestPrompts: ReadonlySignal<GuestPrompts> = this.#guestPrompts;

  offlineMessage = '';
  /** The start has failed because of the phone's storage, not of the network. */
  isStorageRefused = false;
  requiredDownloadUrl = '';
  opener: PathOpener | undefined;
  webPageOpener: ((title: string, path: string) => void) | undefined;
  #hasServerPrompts = false;
  #signOutNotice = '';
  #pendingPath: string | undefined;
  readonly #link: KeptLink;
  #resumesHomeOnce = false;
  #isInSteps = false;
  #hasOpenStep = false;
  #wasUpdateOffered = false;
  #isLeaving = false;

  constructor(deps: AppDependencies) {
    this.deps = deps;
    const { clock, httpClient, secureStorage, startNote } = deps;
    this.api = new ApiClient({
      httpClient,
      clock,
      hosts: new ServiceHosts(deps.service, clock),
      tokens: new TokenStore(
        secureStorage,
        (reason) => void this.#followEnd(reason),
        () => {
          this.formerPictures.note();
          this.#formerCookies.note();
        },
      ),
    });
    this.accounts = new AccountState(this.api);
    this.lastVisit = new LastVisit(startNote);
    this.formerPictures = new LeftBehind(secureStorage, 'pictures');
    this.#formerCookies = new LeftBehind(secureStorage, 'cookies', cookiesReturnMs);
    this.#link = new KeptLink(deps);
  }

  /** Sends nothing to the service before the user has agreed. "重试" on the offline page calls this again. */
  async start(): Promise<void> {
    const { secureStorage } = this.deps;
    // A stored configuration means that the user has agreed before. As this is the first request of each
    // start, the start page may have sent it already.
    const config = this.lastVisit.recall('config') && this.#askForConfig();
    // Reads the session at the same time as the keys below.
    const user = this.#findOutWhoIsThere();
    // `runStartupCheck` handles their failures. This only keeps them from counting as unhandled before that.
    for (const answer of [config, user]) answer?.catch(() => {});
    batch(() => this.#beginAsLastTime());
    try {
      const [consent, lowData] = await Promise.all([
        secureStorage.read(consentKey),
        secureStorage.read(lowDataKey),
      ]);
      this.#lowDataMode.value = lowData === '1';
      if (consent !== '1') {
        this.lastVisit.forget();
        this.#dropMainScreen();
        this.#stage.value = 'consent';
        return;
      }
    } catch {
      this.#showOffline(storageRefused());
      return;
    }
    await this.runStartupCheck(config, user);
  }

  get account(): AccountState['account'] {
    return this.accounts.account;
  }

  async setLowDataMode(isOn: boolean): Promise<void> {
    await this.deps.secureStorage.write(lowDataKey, isOn ? '1' : '0').catch(() => {
      throw new ApiError(0, 'storage', '没有保存成功，请确认手机还有存储空间。');
    });
    this.#lowDataMode.value = isOn;
  }

  async acceptPrivacyConsent(): Promise<void> {
    await this.deps.secureStorage.write(consentKey, '1');
    await this.runStartupCheck();
  }

  /** The screen that the last visit led to begins at once, before the phone has told who is signed in. */
  #beginAsLastTime(): void {
    const { stage, wasGuest } = this.lastVisit;
    const config = this.lastVisit.recall('config');
    const isOpen = config !== undefined && !this.#takeConfig(config).updateRequired;
    this.#stage.value = 'starting';
    this.#isGuest.value = wasGuest;
    // A link that has opened the app may lead to another screen.
    this.#beginsUnseen.value = isOpen && stage === 'main' && !this.#link.isWaiting;
  }

  /** Only after the user has agreed. Any failure leads to the offline page. */
  async runStartupCheck(config = this.#askForConfig(), user = this.#findOutWhoIsThere()): Promise<void> {
    this.lastVisit.begin();
    this.#stage.value = 'checking';
    try {
      const [reply] = await Promise.all([config, user]);
      await this.#goOn(reply);
    } catch (error) {
      this.#showOffline(error instanceof ApiError && error.status !== 0 ? error : connectionFailed());
    }
  }

  async #findOutWhoIsThere(): Promise<void> {
    const { tokens } = this.api;
    const session = await tokens.read();
    if (session?.userId !== undefined) await dropDraftsOfOthers(this.deps, session.userId);
    // Clears why the last session ended: a guest's requests would fail with that reason.
    if (!session && tokens.endReason) await tokens.end();
  }

  /** Goes on with the configuration from the service. */
  async #goOn(reply: JsonObject): Promise<void> {
    // Not only before a page of the app: a link to the service may also open in the browser, where nobody asks.
    void this.ensureCookiesCleared();
    const hasBegun = this.#beginsUnseen.peek();
    const next = batch(() => this.#findNext(reply));
    this.lastVisit.keep('config', reply);
    // If the hidden main screen was dropped, its requests have to fail first: the new one would share them.
    if (hasBegun && !this.#beginsUnseen.peek()) await new Promise((resolve) => setTimeout(resolve));
    if (next === 'updateRequired') {
      this.requireUpdate('');
      return;
    }
    const isGuest = this.#isGuest.peek();
    if (isGuest) void this.#loadGuestPrompts();
    this.lastVisit.keepStage(next, isGuest);
    batch(() => {
      this.#beginsUnseen.value = false;
      this.#stage.value = next;
    });
  }

  /** Keeps the hidden main screen only if it would be drawn the same with the new configuration. */
  #findNext(reply: JsonObject): NextStage | 'updateRequired' {
    const before = this.#drawnBy;
    const { updateRequired } = this.#takeConfig(reply);
    const next = updateRequired ? 'updateRequired' : this.#findUser();
    if (next !== 'main' || before !== this.#drawnBy || this.#link.isWaiting) this.#dropMainScreen();
    return next;
  }

  /** The hidden main screen is outdated, or must not be shown. */
  #dropMainScreen(): void {
    this.api.turn.end(false);
    this.#beginsUnseen.value = false;
    this.#mainScreen.value++;
  }

  /** Who neither has signed in nor may look around has to sign in first. */
  #findUser(): NextStage {
    const { isSignedIn } = this.api.tokens;
    this.#isGuest.value = !isSignedIn && this.guestBrowseEnabled;
    return isSignedIn || this.guestBrowseEnabled ? 'main' : 'login';
  }

  /** All that decides how the main screen is drawn, as a text to compare. */
  get #drawnBy(): string {
    const { features, mediaOrigins } = this.#config.peek() ?? {};
    return JSON.stringify([this.#isGuest.peek(), features, mediaOrigins]);
  }

  #askForConfig(): Promise<JsonObject> {
    const query = { platform: 'android', version: appVersion };
    return this.api.sendJson('GET', '/api/app/v1/bootstrap', { query });
  }

  #takeConfig(reply: JsonObject): StartupConfig {
    const config = parseStartupConfig(reply);
    this.api.hosts.mediaOrigins = config.mediaOrigins;
    this.#config.value = config;
    return config;
  }

  #showOffline(error: ApiError): void {
    this.#dropMainScreen();
    this.offlineMessage = error.message;
    this.isStorageRefused = error.code === 'storage';
    this.#stage.value = 'offline';
  }

  requireUpdate(downloadUrl: string): void {
    this.requiredDownloadUrl = downloadUrl || (this.#config.value?.downloadUrl ?? '');
    this.#stage.value = 'updateRequired';
  }

  get latestVersion(): string {
    const config = this.#config.value;
    return config?.updatePackage?.version ?? config?.latestVersion ?? '';
  }

  /** Opens the download in the browser; an address that is no web address opens nothing. */
  openUpdateDownloadUrl(): void {
    const url = parseUrl(this.requiredDownloadUrl.trim());
    if (url?.protocol === 'https:' || url?.protocol === 'http:') {
      this.deps.openExternalUrl(url).catch(() => {});
    }
  }

  isNativeFeatureOn(area: string): boolean {
    return this.#config.value?.features[`native_${area}`] === true;
  }

  get guestBrowseEnabled(): boolean {
    return this.#config.value?.features.guest_browse === true;
  }

  /** Off only when the service says so. */
  get isLoginOpen(): boolean {
    return this.#config.value?.features.login ?? true;
  }

  browseAsGuest(): void {
    if (!this.guestBrowseEnabled) return;
    // Clears why the last session ended: a guest's requests would fail with that reason.
    void this.api.tokens.undoSignIn().catch(() => {});
    void this.#loadGuestPrompts();
    this.lastVisit.keepStage('main', true);
    batch(() => {
      this.#isGuest.value = true;
      this.#stage.value = 'main';
    });
  }

  async #loadGuestPrompts(): Promise<void> {
    if (this.#hasServerPrompts) return;
    try {
      const text = await this.api.fetchPlainText('/api/app/v1/guest/prompts', { lang: 'zh' });
      this.#guestPrompts.value = parseGuestPrompts(asJsonMap(JSON.parse(text)));
      this.#hasServerPrompts = true;
    } catch {
      // the built-in texts serve as well
    }
  }

  /** Enters the main screen after the steps that the service asks for first: till then nothing loads. */
  async adoptSignIn(
    { account, nextPath }: SignInResult,
    loadSteps?: (first: string) => Promise<GoThroughSteps | undefined>,
  ): Promise<void> {
    this.#signOutNotice = '';
    const { session } = this.api.tokens;
    await dropDraftsOfOthers(this.deps, account?.uid);
    // The new web session must not be wiped with the old cookies.
    this.#formerCookies.note();
    await this.ensureCookiesCleared();
    // If the code of the steps can't be loaded now, they open over the main screen.
    const goThroughSteps = await loadSteps?.(nextPath).catch(() => undefined);
    // Meanwhile the user may have gone on as a guest.
    if (session.over.aborted) return;
    this.#isInSteps = goThroughSteps !== undefined;
    const next = goThroughSteps ? await goThroughSteps() : nextPath;
    this.#isInSteps = false;
    if (session.over.aborted || this.#stage.peek() === 'updateRequired') return;
    this.#pendingPath = next === '/' ? undefined : next;
    this.#hasOpenStep = next === undefined || isAccountStep(next);
    this.#enterSession('main', account);
  }

  /** The user has signed in, but is still in the steps that the service asks for first. */
  get isInSteps(): boolean {
    return this.#isInSteps;
  }

  /** What the user wants to do would be refused: the service asks for something else first. */
  get hasOpenStep(): boolean {
    return this.#hasOpenStep;
  }

  #enterSession(stage: NextStage, account?: AccountSummary): void {
    batch(() => {
      this.#isGuest.value = false;
      this.accounts.reset(account);
      this.lastVisit.forgetNavigation();
      this.lastVisit.keepStage(stage, false);
      this.#session.value++;
      this.#stage.value = stage;
    });
  }

  /** The user signs out. The service hears of it, but nobody waits for its answer. */
  logout(): Promise<void> {
    return this.#leave(() => this.api.logout());
  }

  /** Only the main screen needs a session; a guest does without, also while signing in over it. */
  async #followEnd({ message }: ApiError): Promise<void> {
    if (this.#stage.peek() === 'main' && !this.#isGuest.peek()) await this.endSessionWithMessage(message);
  }

  /** The service ended the session, and says why. */
  async endSessionWithMessage(message: string): Promise<void> {
    // Several requests may hear of the same end; its notice shows once, and never to who is signing out.
    if (this.#isLeaving || (this.#stage.value === 'login' && !this.#isInSteps)) return;
    this.#isInSteps = false;
    this.#signOutNotice = message.trim() ? message : '';
    this.#link.sessionEnded();
    await this.#leave(() => this.api.tokens.end());
  }

  /** The sign-in page is reached whatever fails on the way, and at once: nothing loads any more behind it. */
  async #leave(endSession: () => Promise<void>): Promise<void> {
    this.#isLeaving = true;
    try {
      await endSession();
    } finally {
      this.#isLeaving = false;
      const clearing = this.ensureCookiesCleared();
      this.#enterSession('login');
      await clearing;
    }
  }

  /** False when a former user may still be signed in to the web pages: then none may open. */
  ensureCookiesCleared(): Promise<boolean> {
    return this.#formerCookies.clear(() => this.deps.clearWebCookies());
  }

  /** A path that may not be opened is dropped without a word. */
  readonly openRoute = (path: string, options?: OpenRouteOptions): void => {
    const valid = validateInAppPath(path);
    if (valid) this.opener?.openRoute(valid, options);
  };

  readonly openPath = (path: string): void => {
    const valid = validateInAppPath(path);
    if (valid) this.opener?.openPath(valid);
  };

  readonly openWebPage = (title: string, path: string): void => {
    const valid = validateInAppPath(path);
    if (valid) this.webPageOpener?.(title, valid);
  };

  takeSignOutNotice(): string {
    const notice = this.#signOutNotice;
    this.#signOutNotice = '';
    return notice;
  }

  /**
   * The path to open next: first the one to which the service sends a user who signs in, with another call
   * that of a link from outside.
   */
  takePendingPath(): string | undefined {
    // Not while the main screen is hidden: it may still be dropped, and pages over it close when it shows.
    if (this.#stage.peek() !== 'main') return undefined;
    const path = this.#pendingPath;
    this.#pendingPath = undefined;
    return path ?? this.#link.take();
  }

  /**
   * Call when a guest begins to sign in: keeps the link whose page is open, in case the app reloads
   * meanwhile. Gives the function that ends this.
   */
  holdLink(): () => void {
    return this.#link.hold((path) => this.opener?.isOpen(path) ?? false);
  }

  /** Opens the links that other apps hand over, for as long as the app runs. */
  async listenForIncomingLinks(): Promise<void> {
    const { incomingLinks } = this.deps;
    incomingLinks.onLink((link) => this.handleIncomingLink(link));
    const first = await incomingLinks.initialLink().catch(() => undefined);
    if (first) this.handleIncomingLink(first);
  }

  handleIncomingLink(link: string): void {
    if (!this.#link.keep(link) || this.#stage.value !== 'main' || !this.opener) return;
    const path = this.#link.take();
    // The user may be writing in a sheet or page: the link opens over it.
    if (path) this.openRoute(path, { over: true });
  }

  /** A guest's request was refused: once signed in, the screen that made it starts again. */
  markResumeHomeOnce(): void {
    this.#resumesHomeOnce = true;
  }

  takeResumeHomeOnce(): boolean {
    const resumes = this.#resumesHomeOnce;
    this.#resumesHomeOnce = false;
    return resumes;
  }

  /** True once in a run, when there is a newer version that nobody has to install. */
  shouldOfferUpdate(): boolean {
    const config = this.#config.value;
    if (this.#wasUpdateOffered || !config || config.updateRequired || !offersUpdate(config)) return false;
    this.#wasUpdateOffered = true;
    return true;
  }

  /**
   * Loads the configuration again, for a user who looks for an update: none is offered unasked after that.
   */
  async reloadConfig(): Promise<StartupConfig> {
    const reply = await this.#askForConfig();
    this.lastVisit.keep('config', reply);
    const config = this.#takeConfig(reply);
    this.#wasUpdateOffered = true;
    return config;
  }
}
