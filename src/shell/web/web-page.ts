import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError, connectionFailed, unreadableReply } from '../../net/api-error.ts';
import { isGatewayFailure } from '../../net/transport.ts';
import type { WebView } from '../../platform/web-view.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { AppController } from '../app-controller.ts';
import type { WebPageState } from '../navigation/shell-web-page.ts';
import { chooseFilesForPage } from './choose-files.ts';
import { classifyNavigation, inAppPathOf, type NavigationKind } from './web-links.ts';
import { sessionPath } from './web-session.ts';

/** How far the current load is. What the web view reports of an earlier one is ignored. */
type Step = 'addressing' | 'coming' | 'begun' | 'done';

const patienceMs = 20_000;
const noConnection = '连不上 Tavlo';
const notOpened = '网页没有打开';

/** Pages of the service in a web view of their own: how they load, and what is shown when they don't. */
export class WebPage extends ScreenState {
  protected readonly controller: AppController;
  protected readonly view: WebView;
  readonly #state = signal<WebPageState>({ isLoading: false, isArriving: true, hasLoaded: false });
  readonly state: ReadonlySignal<WebPageState> = this.#state;
  /** The in-app path that is shown or loading. */
  #path = '/';
  #step: Step = 'done';
  /** While the next page loads: the one still in view, to which back returns. */
  #behind: { readonly path: string; readonly state: WebPageState } | undefined;
  /** The page in view is not to be seen, nor to stay in the history: what loads next takes its place. */
  #isUnwanted = false;
  /** False after a form was sent: it must not be sent again. */
  #isRepeatable = true;
  #patience: ReturnType<typeof setTimeout> | undefined;

  constructor(controller: AppController) {
    super();
    this.controller = controller;
    this.view = controller.deps.createWebView(
      {
        decideNavigation: (url) => this.isShown && this.#decide(url),
        pageLeaving: (url) => this.#leaving(url),
        pageStarted: (url) => this.#started(url),
        pageFinished: (url) => this.#finished(url),
        connectionFailed: () => this.#lost(),
        httpFailed: (url, status) => this.#refused(url, status),
        bridgeMessage: (text) => this.takeMessage(text),
        chooseFiles: async (request) => (this.isShown ? chooseFilesForPage(controller.deps, request) : []),
        backPressed: () => void (layers.back() || this.backPressed()),
      },
      controller.api.userAgent,
    );
    this.register(() => {
      clearTimeout(this.#patience);
      this.view.close();
    });
  }

  get element(): HTMLElement {
    return this.view.element;
  }

  /** How many pages its history has before the one that is shown or loading. */
  get position(): number {
    return this.view.position + (this.#behind ? 1 : 0);
  }

  /** The in-app path that is shown, or about to be. */
  protected get path(): string {
    return this.#path;
  }

  /**
   * Whether the service has redirected from the requested path. After a form, another path is just its reply.
   */
  protected wasLedOn(url: URL): boolean {
    return this.#isRepeatable && inAppPathOf(url) !== inAppPathOf(new URL(this.#path, url));
  }

  /** Loads an in-app path. A later call overtakes this one. */
  load(path: string): void {
    void this.open(path);
  }

  /** Loads the page again that is shown, or that failed to show. */
  reload(): void {
    void this.open(this.#path, { replace: !this.#behind });
  }

  /** Reloads a completely loaded page in place: the user stays where they were in it. */
  protected refresh(): void {
    const { isLoading, hasLoaded, error } = this.#state.peek();
    const isWhole = hasLoaded && !isLoading && !error;
    if (isWhole && this.#isRepeatable) this.view.runScript({ name: 'refresh' });
  }

  goBack(): void {
    const behind = this.#behind;
    if (!behind) {
      this.view.goBack();
      return;
    }
    this.#overtake();
    this.view.stop();
    this.#end();
    this.#behind = undefined;
    this.#path = behind.path;
    this.#state.value = { ...behind.state, isLoading: false };
    this.pageShown(this.#path);
  }

  /** Shows an earlier page of its history as it was left; false when that cannot be. */
  returnTo(position: number, path: string): boolean {
    const steps = this.view.position - position;
    if (steps <= 0 || this.#behind || this.#state.peek().error) return false;
    this.#overtake();
    this.#path = path;
    this.#isRepeatable = true;
    this.#await('coming');
    this.#show({ isLoading: true, isArriving: true });
    this.view.goBack(steps);
    return true;
  }

  protected async open(path: string, options: { readonly replace?: boolean } = {}): Promise<void> {
    const { isArriving, error } = this.#state.peek();
    const replace = options.replace || this.#isUnwanted;
    const isRefresh = replace && !isArriving && !error;
    if (!replace) this.#stepAhead();
    this.#path = path;
    this.#isRepeatable = true;
    this.#end('addressing');
    this.#show({ isLoading: true, isArriving: !isRefresh, error: undefined });
    try {
      const url = await this.newest('page', (signal) => this.addressOf(path, signal));
      if (!url) return;
      this.#await('coming');
      this.view.load(url, { replace });
    } catch (error) {
      if (error instanceof ApiError) {
        await this.loadRefused(error);
        return;
      }
      this.#fail('操作失败，请稍后重试');
      throw error;
    }
  }

  /** The address of a path, worked out each time: the app may have changed to the service's other host. */
  protected async addressOf(path: string, _signal: AbortSignal): Promise<URL> {
    // With a former user's cookies the page would be theirs.
    const { hosts, turn } = this.controller.api;
    if (!(await turn.keep(this.controller.ensureCookiesCleared()))) throw connectionFailed();
    return hosts.parseHttpsUrlForHosts(path, []) ?? hosts.apiUri('/');
  }

  /** Called when the address of a page could not be worked out. */
  protected loadRefused({ message, status }: ApiError): Promise<void> | void {
    this.#fail(message, status === 0 ? noConnection : undefined);
  }

  /** Whether a page that begins may stay. */
  protected admits(_url: URL): boolean {
    return true;
  }

  protected pageShown(_path: string): void {}
  protected pageFinished(): void {}
  protected takeMessage(_text: string): void {}
  protected backPressed(): void {}

  /** A link that leads on within the service; true when the page may follow it by itself. */
  protected follow(url: URL, _kind: NavigationKind): boolean {
    const path = inAppPathOf(url);
    if (!url.href.startsWith(`${this.controller.api.hosts.apiBaseUri.origin}/`)) {
      this.load(path);
      return false;
    }
    this.#overtake();
    this.#stepAhead();
    this.#path = path;
    this.#isRepeatable = true;
    this.#await('coming');
    this.#show({ isLoading: true });
    return true;
  }

  #decide(url: URL): boolean {
    const { api, deps } = this.controller;
    const kind = classifyNavigation(url, api.hosts);
    if (kind === 'blocked') return false;
    if (kind !== 'external' && kind !== 'systemScheme') return this.follow(url, kind);
    deps.openExternalUrl(url).catch(() => {});
    return false;
  }

  #leaving(url: URL | undefined): void {
    if (this.#step === 'addressing') return;
    if (url) this.#path = inAppPathOf(url);
    else this.#stepAhead();
    this.#isRepeatable = url !== undefined;
    this.#await('coming');
    this.#show({ isLoading: true });
  }

  #started(url: URL): void {
    if (this.#step === 'addressing') return;
    this.#behind = undefined;
    this.#isUnwanted = true;
    this.#end();
    this.#show({ isLoading: false, isArriving: true });
    if (!this.admits(url)) return;
    this.#await('begun');
    if (url.pathname === sessionPath) return;
    this.#isUnwanted = false;
    this.#show({ isLoading: true, isArriving: false, hasLoaded: true, error: undefined });
    this.pageShown(inAppPathOf(url));
  }

  #finished(url: URL): void {
    if (this.#step !== 'begun') return;
    this.#end();
    this.#path = inAppPathOf(url);
    this.#show({ isLoading: false });
    this.pageFinished();
  }

  #lost(): void {
    if (this.#step === 'addressing') return;
    this.#behind = undefined;
    this.#show({ isArriving: true });
    if (!this.#triesOtherHost()) this.#fail(connectionFailed().message, noConnection);
  }

  /**
   * The page arrived with an error status. The service's own error pages stay in view, as they tell more,
   * such as when maintenance ends.
   */
  #refused(url: URL, status: number): void {
    if (this.#step !== 'begun') return;
    const isGateway = isGatewayFailure(status, undefined);
    if (isGateway) this.#show({ isArriving: true });
    if (isGateway && this.#triesOtherHost()) return;
    if (url.pathname === sessionPath) this.#fail('打开网页时登录失败，请重试。');
    else if (status === 503) this.#show({ isArriving: false });
    else if (isGateway) this.#fail(unreadableReply(status).message);
  }

  /** The other host may give what this one did not. */
  #triesOtherHost(): boolean {
    const { hosts } = this.controller.api;
    if (!this.#isRepeatable || !hosts.isOnPrimaryHost(hosts.apiBaseUri)) return false;
    hosts.activateFallback();
    void this.open(this.#path, { replace: true });
    return true;
  }

  #fail(message: string, title = notOpened): void {
    this.#end();
    this.#show({ isLoading: false, error: { title, message } });
  }

  #stepAhead(): void {
    const state = this.#state.peek();
    if (state.hasLoaded) this.#behind ??= { path: this.#path, state };
  }

  #overtake(): void {
    void this.newest('page', async () => undefined);
  }

  #end(step: Step = 'done'): void {
    clearTimeout(this.#patience);
    this.#step = step;
  }

  #await(step: Step): void {
    this.#end(step);
    this.#patience = setTimeout(() => this.#losePatience(), patienceMs);
  }

  /** The load goes on: should the page come after all, it shows. */
  #losePatience(): void {
    const message = '网页很久没有回应。可以继续等，也可以重新加载。';
    if (this.#state.peek().isArriving) {
      this.#show({ error: { title: notOpened, message } });
      return;
    }
    this.#show({ isLoading: false });
    if (this.#step === 'begun') return;
    const action = { label: '重新加载', testId: 'web-slow-reload', onTap: () => this.reload() };
    showSnackMessage('网页还没有打开，请检查网络。', this.#isRepeatable ? { action } : {});
  }

  #show(changes: Partial<WebPageState>): void {
    this.#state.value = { ...this.#state.peek(), ...changes };
  }
}
