import { effect, type ReadonlySignal, signal } from '@preact/signals';
import type { OpenRouteOptions } from '../app-scope.ts';
import type { GuestAction } from '../net/guest-prompts.ts';
import { validateInAppPath } from '../net/in-app-path.ts';
import { whenIdle } from '../platform/idle-time.ts';
import { onChange } from '../state/on-change.ts';
import { ScreenState } from '../state/screen-state.ts';
import { SearchBarState } from '../state/search-bar-state.ts';
import { onAlertsChanged } from '../tools/photo-alerts/subscription-news.ts';
import { layers } from '../ui/layers/layer-stack.ts';
import { ShellActions } from './actions/shell-actions.tsx';
import type { AppController, PathOpener } from './app-controller.ts';
import { NotificationBadge } from './bars/notification-badge.ts';
import { answerLastBack } from './last-back.ts';
import { slotsOf } from './more/mini-apps-layout.ts';
import { NavLayoutState } from './more/nav-layout-state.ts';
import type { NativeScreen } from './navigation/drawn-screens.ts';
import { normalizedRoutePath, parseRouteLink } from './navigation/links.ts';
import { type MainTab, mainTabs, type TabSlot } from './navigation/main-tabs.ts';
import { NavigationState } from './navigation/navigation-state.ts';
import { isMiniAppsSectionPath } from './navigation/section-paths.ts';
import type { ShellWebPage, WebPageOwner } from './navigation/shell-web-page.ts';
import { createRouteTable } from './route-table.tsx';
import { ScreenPages } from './screen-pages.tsx';
import { guestActionFor, requireSignedIn } from './sign-in-flow.tsx';

const badgeEveryMs = 20_000;

/** What a guest is told at each tab; searching and the ranking are there for everyone. */
const tabPrompts: Partial<Record<MainTab, GuestAction>> = {
  following: 'following',
  upload: 'upload',
  miniApps: 'mini_apps',
};

/** The main screen: where the user is, and what the bars, the drawer and links from elsewhere do. */
export class AppShellState extends ScreenState implements PathOpener {
  readonly controller: AppController;
  readonly web: ShellWebPage;
  readonly navigation: NavigationState;
  readonly navLayout: NavLayoutState;
  readonly badge: NotificationBadge;
  readonly actions: ShellActions;
  readonly #searchBars = new WeakMap<NativeScreen, SearchBarState>();
  readonly #routes: ReturnType<typeof createRouteTable>;
  readonly #pages = new ScreenPages(this);
  readonly #isDrawerOpen = signal(false);
  readonly isDrawerOpen: ReadonlySignal<boolean> = this.#isDrawerOpen;

  constructor(controller: AppController, createWebPage: (owner: WebPageOwner) => ShellWebPage) {
    super();
    const { api, deps } = controller;
    this.controller = controller;
    this.badge = new NotificationBadge(api);
    this.navLayout = new NavLayoutState(api, controller.lastVisit);
    this.#routes = createRouteTable(controller, this.navLayout);
    this.web = createWebPage({
      isPageSeen: () => !this.navigation.shown.peek(),
      pageShown: (path) => this.navigation.pageShown(path),
      takeLink: (path) => {
        if (!this.#isClosedToGuest(path)) return this.navigation.takeLink(path);
        this.open(path);
        return true;
      },
      takesLink: (path) => this.navigation.takesLink(path),
      open: (path) => this.open(path),
      back: this.back,
      hasWayBack: () => this.navigation.hasWayBack(),
      scan: () => void this.actions.scan(),
      viewImage: (workId) => void this.actions.viewImage(workId),
      showPlaceholder: (request) => void this.actions.showPlaceholder(request),
    });
    this.navigation = new NavigationState({
      web: this.web,
      routes: this.#routes,
      clock: deps.clock,
      slots: () => this.slots,
      onLastBack: (isSecond) => answerLastBack(isSecond, deps),
    });
    this.actions = new ShellActions({
      controller,
      navigation: this.navigation,
      opener: this,
      badge: this.badge,
      web: this.web,
      pageFor: this.#routes.actionPageFor,
      closed: this.closed,
    });
  }

  /** Call it before the first drawing, which already shows the first screen. */
  start(): void {
    const { controller } = this;
    controller.opener = this;
    this.register(() => {
      if (controller.opener === this) controller.opener = undefined;
      this.navigation.close();
      this.navLayout.close();
      this.web.close();
    });
    const path = controller.takePendingPath();
    const opensOverStart = path !== undefined && this.#isAction(path);
    this.navigation.start(opensOverStart ? '/' : (path ?? '/'));
    if (opensOverStart) this.open(path);
    else if (path) this.#openLinkAfter(path);
    void this.#loadUser();
    this.#followSession();
    const timer = setInterval(() => this.#refreshBadge(), badgeEveryMs);
    this.register(() => clearInterval(timer));
    this.register(onAlertsChanged(() => this.#refreshBadge()));
    this.register(
      controller.deps.lifecycle.onResumed(() => {
        this.#refreshBadge();
        void this.#prepareUploads();
        // Another phone may have changed the name, or paid for a membership.
        this.#refreshAccount({ isBack: true });
      }),
    );
  }

  #refreshAccount({ isBack = false } = {}): void {
    const { accounts, isGuest } = this.controller;
    if (isGuest.peek()) return;
    void (isBack ? accounts.follow() : accounts.refresh());
    void accounts.refreshBilling();
  }

  async #loadUser(): Promise<void> {
    const { api, isGuest } = this.controller;
    // While the app starts, the requests of the first screen go first.
    if (!(await api.turn.coming) || !this.isShown) return;
    void this.navLayout.load();
    if (isGuest.peek()) return;
    this.#refreshAccount();
    this.#refreshBadge();
    void this.#prepareUploads();
  }

  /** Loads ahead what the upload page needs, and continues uploads that an earlier run has left. */
  async #prepareUploads(): Promise<void> {
    const { controller } = this;
    if (controller.isGuest.peek() || !controller.isNativeFeatureOn('upload')) return;
    await whenIdle();
    // Without a network the page itself loads it later.
    const uploads = await import('../upload/prepare-uploads.ts').catch(() => undefined);
    if (!uploads || !this.isShown || controller.isGuest.peek()) return;
    void uploads.uploadQueueOf(controller).followFormerUploads();
    await uploads.uploadSettingsOf(controller).refresh();
  }

  #refreshBadge(): void {
    const { deps, isGuest } = this.controller;
    if (!isGuest.value && deps.lifecycle.isInForeground) void this.badge.refresh();
  }

  /** A guest who signs in stays in the shell; whoever signs out leaves it. */
  #followSession(): void {
    const { session, stage } = this.controller;
    this.register(
      onChange(session, () => {
        // The pages of the sign-in close first: a page opened now would be closed with them.
        if (stage.peek() === 'main') setTimeout(() => this.isShown && this.#enterAsUser());
      }),
    );
  }

  #enterAsUser(): void {
    const path = this.controller.takePendingPath();
    this.navigation.changeUser({ redraws: this.controller.takeResumeHomeOnce() && !path });
    this.navLayout.reset();
    void this.#loadUser();
    if (!path) return;
    this.open(path);
    this.#openLinkAfter(path);
  }

  /** Opens a link from outside once the user has left `first`, the page that the service has asked for. */
  #openLinkAfter(first: string): void {
    const { controller, navigation } = this;
    const isThere = () =>
      normalizedRoutePath(navigation.route.value) === normalizedRoutePath(first) ||
      layers.layers.some(({ kind, leaving }) => kind === 'page' && !leaving);
    const undo = effect(() => {
      if (isThere()) return;
      // A page may lead on to another one as it closes, or come a moment later.
      setTimeout(() => {
        if (isThere()) return;
        undo();
        const link = controller.takePendingPath();
        if (link) this.open(link);
      });
    });
    this.register(undo);
  }

  /** The entries in the navigation bar that the user has chosen; none for the built-in ones. */
  get slots(): readonly TabSlot[] {
    return this.controller.isGuest.value ? [] : slotsOf(this.navLayout.layout.value);
  }

  get moreLabel(): string | undefined {
    return this.controller.isGuest.value ? undefined : this.navLayout.layout.value?.moreLabel;
  }

  readonly back = (): void => this.navigation.back();

  /** Opens a path for the shell's own bars, menu and web page. */
  open(path: string, options?: OpenRouteOptions): void {
    const valid = validateInAppPath(path);
    if (!valid) return;
    // Where the app has a page of its own for it, the service's must not open instead.
    if (!this.#isAction(valid)) void this.#forUser(valid, () => this.navigation.open(valid, options));
    else if (parseRouteLink(valid).path === '/upload') void this.actions.upload(valid);
    else void this.actions.openSettings(valid);
  }

  #isClosedToGuest(path: string): boolean {
    return this.controller.isGuest.peek() && this.#routes.isForUsers(parseRouteLink(path));
  }

  /** A guest signs in before what only users have opens: whoever would rather not is still where they were. */
  async #forUser(path: string, open: () => void): Promise<void> {
    if (this.#isClosedToGuest(path)) {
      if (!(await requireSignedIn(this.controller, guestActionFor(path))) || !this.isShown) return;
    }
    open();
  }

  /** Uploads and settings open as pages over any screen. */
  #isAction(path: string): boolean {
    return ['/upload', '/settings'].includes(parseRouteLink(path).path);
  }

  async selectTab(tab: MainTab): Promise<void> {
    const prompt = tabPrompts[tab];
    if (prompt && !(await requireSignedIn(this.controller, prompt))) return;
    if (this.isShown) this.open(mainTabs[tab].path);
  }

  /** What stands in the search field of the top bar while that screen is shown. */
  searchBarOf(screen: NativeScreen): SearchBarState {
    const bar =
      this.#searchBars.get(screen) ?? new SearchBarState(parseRouteLink(screen.path).query.get('q') ?? '');
    this.#searchBars.set(screen, bar);
    return bar;
  }

  setDrawerOpen(open: boolean): void {
    this.#isDrawerOpen.value = open;
    if (open) this.#refreshAccount();
  }

  openRoute(path: string, options?: OpenRouteOptions): void {
    this.#isDrawerOpen.value = false;
    void this.#forUser(path, () => {
      if (this.#opensAsPage(path, options)) return;
      const open = () => this.open(path, options);
      // Uploads and settings open over what is shown, even over a sheet, unless one of them is open already.
      // For any other path, what lies over its place closes first.
      if (!this.#isAction(path) || this.actions.isOpen) this.#makeWayFor(path, open, options);
      else open();
    });
  }

  /** With `over` a tool opens as a page, and so do the tools that are opened from there. */
  #opensAsPage(path: string, options?: OpenRouteOptions): boolean {
    const isAsked = options?.over && layers.top !== undefined;
    if (!isAsked && !this.#pages.shown.peek()) return false;
    const link = parseRouteLink(path);
    const isTool = isMiniAppsSectionPath(path) && !this.#routes.pageFor(link);
    const root = isTool ? this.#routes.rootFor(link) : undefined;
    // Other screens need more of the shell than a title bar, and "publish" needs it to keep unsaved work.
    if (!root || root === 'publish') return false;
    this.#pages.open(root, path, options);
    return true;
  }

  #makeWayFor(path: string, open: () => void, options?: OpenRouteOptions): void {
    const opensPage = this.#routes.pageFor(parseRouteLink(path)) !== undefined;
    if (opensPage && options?.over) {
      open();
      return;
    }
    // A page lies over the one that led to it; a screen of the shell is under them all.
    const under = opensPage
      ? layers.layers.findLast((layer) => layer.kind === 'page' && !layer.leaving)
      : undefined;
    // A form that leads elsewhere by a tap in it has asked by itself.
    layers.leaveAbove(under?.id, open, { asksTop: !!(options?.over || options?.fromMessage) });
  }

  openPath(path: string): void {
    this.#isDrawerOpen.value = false;
    layers.leaveAbove(undefined, () => this.navigation.openWeb(path));
  }

  isOpen(path: string): boolean {
    return this.navigation.route.peek() === path || this.#routes.isOpen(parseRouteLink(path));
  }

  openAccountPage(path: string): Promise<void> | undefined {
    const link = parseRouteLink(path);
    return this.#routes.pageFor(link) === 'account' ? this.#routes.openAccountPage(link) : undefined;
  }
}
