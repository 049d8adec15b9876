import type { ApiError } from '../../net/api-error.ts';
import { validateInAppPath } from '../../net/in-app-path.ts';
import { recoveryAction } from '../../net/recovery-action.ts';
import { isGatewayFailure } from '../../net/transport.ts';
import type { AppController } from '../app-controller.ts';
import { recoverFromError } from '../error-recovery.ts';
import { normalizedRoutePath } from '../navigation/links.ts';
import type { ShellWebPage, WebPageOwner } from '../navigation/shell-web-page.ts';
import { guestActionFor, openGuestLogin, requireSignedIn } from '../sign-in-flow.tsx';
import { runBridgeMessage } from './bridge-actions.ts';
import { classifyNavigation, inAppPathOf, type NavigationKind } from './web-links.ts';
import { WebPage } from './web-page.ts';
import { requestWebSessionUrl, sessionPath } from './web-session.ts';

/** A web session that is lost again within this time will not hold the next time either. */
const shortestSessionMs = 20_000;

/**
 * The shell's one web page. It signs the user in to the service's pages, and does what they ask of the app.
 */
export class ShellPage extends WebPage implements ShellWebPage {
  readonly #owner: WebPageOwner;
  /** The app session and the host for which the shown page is signed in; empty for neither. */
  #webSession = '';
  #nextWebSession = '';
  #lastLossAt = Number.NEGATIVE_INFINITY;
  #isAskingGuest = false;
  /** The user chose the service's page for uploading over the app's own. */
  #usesWebUpload = false;
  #opensNotifications = false;
  /** For each page of the history: how much had been saved in the app when the page was requested. */
  readonly #changesBefore = new Map<number, number>();
  /** The same for the page that is loading now. */
  #changesAsked: number | undefined;

  constructor(controller: AppController, owner: WebPageOwner) {
    super(controller);
    this.#owner = owner;
  }

  override load(path: string): void {
    this.#usesWebUpload ||= normalizedRoutePath(path) === '/upload';
    this.#opensNotifications = false;
    super.load(path);
  }

  openNotifications(): void {
    const { isLoading, error } = this.state.peek();
    this.#opensNotifications = isLoading || error !== undefined;
    if (!this.#opensNotifications) this.#pressBell();
    else if (!isLoading) this.reload();
  }

  #pressBell(): void {
    this.view.runScript({ name: 'click', selector: '#topbarNotificationBtn' });
  }

  get #changes(): number {
    return this.controller.api.tokens.session.changes;
  }

  /** Something was saved in the app since the page was asked for. */
  get #isOutdated(): boolean {
    return (this.#changesBefore.get(this.position) ?? this.#changes) !== this.#changes;
  }

  async catchUp(): Promise<void> {
    if (!this.#isOutdated) return;
    // Checks that the service can be reached: otherwise the reload would replace the page by an error.
    const { api } = this.controller;
    const request = { method: 'HEAD', url: api.hosts.apiUri('/'), headers: api.headers() };
    const answer = await this.newestIfAny('reach', (signal) => api.send({ ...request, signal }));
    if (!answer || isGatewayFailure(answer.status, undefined)) return;
    if (!this.#isOutdated || !this.#owner.isPageSeen()) return;
    this.#changesAsked = this.#changes;
    this.refresh();
  }

  get #neededSession(): string {
    const { api, isGuest, session } = this.controller;
    return isGuest.peek() ? '' : `${session.peek()} ${api.hosts.apiBaseUri.host}`;
  }

  protected override async addressOf(path: string, signal: AbortSignal): Promise<URL> {
    let address = await super.addressOf(path, signal);
    this.#nextWebSession = this.#neededSession;
    if (this.#nextWebSession !== this.#webSession) {
      // Until a page has begun in the new session, there is none.
      this.#webSession = '';
      if (this.#nextWebSession) address = await requestWebSessionUrl(this.controller.api, path, signal);
    }
    this.#changesAsked = this.#changes;
    return address;
  }

  protected override async loadRefused(error: ApiError): Promise<void> {
    const { kind } = recoveryAction(error);
    const endsShell = kind === 'session' || kind === 'update';
    if (!endsShell) await super.loadRefused(error);
    if (endsShell || this.#owner.isPageSeen()) await recoverFromError(this.controller, error, this.path);
  }

  protected override follow(url: URL, kind: NavigationKind): boolean {
    const path = inAppPathOf(url);
    if (kind === 'webLogin') void this.#signIn(url);
    else if (kind === 'upload') this.#owner.open(path);
    else if (this.#owner.takeLink(path)) return false;
    else if (this.#webSession !== this.#neededSession) this.load(path);
    else {
      this.#changesAsked = this.#changes;
      return super.follow(url, kind);
    }
    return false;
  }

  /** Redirects of the service are seen only here, when the page behind them begins. */
  protected override admits(url: URL): boolean {
    const kind = classifyNavigation(url, this.controller.api.hosts);
    if (kind === 'webLogin') {
      void this.#signIn(url, { isShown: true });
      return false;
    }
    const path = inAppPathOf(url);
    const isSeen = this.#owner.isPageSeen();
    const isUpload = kind === 'upload' && !this.#usesWebUpload;
    if (isUpload || (isSeen && this.wasLedOn(url) && this.#owner.takesLink(path))) {
      if (isSeen) {
        this.#leave();
        this.#owner.open(path);
      }
      return false;
    }
    // The page that signs in redirects at once. If it shows, the sign-in has failed.
    this.#webSession = url.pathname === sessionPath ? '' : this.#nextWebSession;
    // A page that comes back from the history without a request keeps its number: it may show its old state.
    if (this.#changesAsked !== undefined) this.#changesBefore.set(this.position, this.#changesAsked);
    this.#changesAsked = undefined;
    this.view.runScript({ name: 'shim' });
    return true;
  }

  protected override pageShown(path: string): void {
    this.#owner.pageShown(path);
  }

  protected override pageFinished(): void {
    this.view.runScript({ name: 'lowData', enabled: this.controller.lowDataMode.peek() });
    if (this.#opensNotifications && this.#owner.isPageSeen()) this.#pressBell();
    this.#opensNotifications = false;
    if (this.#owner.isPageSeen()) void this.catchUp();
  }

  protected override takeMessage(text: string): void {
    void runBridgeMessage(text, { controller: this.controller, owner: this.#owner, page: this });
  }

  protected override backPressed(): void {
    this.#owner.back();
  }

  /** The service's page asks for a sign-in: there is no web session, or it has ended. */
  async #signIn(url: URL, { isShown = false } = {}): Promise<void> {
    const next = validateInAppPath(url.searchParams.get('next'));
    const { controller } = this;
    if (controller.isGuest.peek()) {
      await this.#askGuest(next, isShown);
      return;
    }
    const now = controller.deps.clock.elapsed();
    if (now - this.#lastLossAt < shortestSessionMs) {
      await controller.endSessionWithMessage('网页登录状态已失效，请重新登录。');
      return;
    }
    this.#lastLossAt = now;
    this.#webSession = '';
    await this.open(next ?? this.path);
  }

  async #askGuest(next: string | undefined, isShown: boolean): Promise<void> {
    // Behind a native screen nobody has asked for this page.
    if (this.#isAskingGuest || !this.#owner.isPageSeen()) return;
    this.#isAskingGuest = true;
    const path = next ?? this.path;
    const question = next
      ? requireSignedIn(this.controller, guestActionFor(next))
      : openGuestLogin(this.controller);
    const isSignedIn = await question.finally(() => {
      this.#isAskingGuest = false;
    });
    if (!this.isShown) return;
    if (isSignedIn) this.#owner.open(path);
    else if (isShown) this.#leave();
  }

  /** The page in view is not for this user: back to where they were. */
  #leave(): void {
    if (this.state.peek().hasLoaded || this.#owner.hasWayBack()) this.#owner.back();
    else this.load('/');
  }
}
