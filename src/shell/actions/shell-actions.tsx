import type { ComponentChildren } from 'preact';
import { ImageViewer } from '../../artwork/viewer/open-image-viewer.tsx';
import { worksOf } from '../../artwork/work-store.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { pushPage } from '../../ui/layers/layers.tsx';
import { lazyView } from '../../ui/pages/lazy-view.tsx';
import type { AppController, PathOpener } from '../app-controller.ts';
import type { NotificationBadge } from '../bars/notification-badge.ts';
import { parseRouteLink, type RouteLink } from '../navigation/links.ts';
import type { NavigationState } from '../navigation/navigation-state.ts';
import type { FeatureRequest, ShellWebPage } from '../navigation/shell-web-page.ts';
import { openGuestLogin, requireSignedIn } from '../sign-in-flow.tsx';

/** What the shell's own buttons open, beside plain links. */
export type ActionName = 'upload' | 'scan' | 'notifications' | 'settings';

/** What the shell has to do once such a page has closed. */
export interface ActionResult {
  /** The route to open next. */
  readonly path?: string;
  /** The path is meant for the service's page, also where there is a native screen. */
  readonly isWebPath?: boolean;
  /** Something was changed that the web page shows. */
  readonly reloadsWeb?: boolean;
  readonly reloadsAccount?: boolean;
}

/** `link`: the link that opened the page; `undefined` after a tap on a button. */
export type ActionPage = (close: (result?: ActionResult) => void, link?: RouteLink) => ComponentChildren;

interface ActionContext {
  readonly controller: AppController;
  readonly navigation: NavigationState;
  /** Opens a path, and closes what lies over the shell. */
  readonly opener: Pick<PathOpener, 'openRoute' | 'openPath'>;
  readonly badge: NotificationBadge;
  readonly web: Pick<ShellWebPage, 'reload' | 'openNotifications'>;
  /** The native pages that this app has and the service has switched on. */
  readonly pageFor: (name: ActionName) => ActionPage | undefined;
  readonly closed: AbortSignal;
}

const pageReadsMs = 2000;
const doubleTapMs = 400;

const FeaturePlaceholderPage = lazyView(() =>
  import('./feature-placeholder-page.tsx').then((module) => module.FeaturePlaceholderPage),
);

/** Uploading, scanning, notifications and settings: pages over the shell, one at a time. */
export class ShellActions {
  readonly #context: ActionContext;
  #lastPageId: number | undefined;
  #lastBellAt = Number.NEGATIVE_INFINITY;

  constructor(context: ActionContext) {
    this.#context = context;
  }

  async upload(webPath = '/upload'): Promise<void> {
    if (!(await requireSignedIn(this.#context.controller, 'upload'))) return;
    // The app's own upload page publishes works. For the private library there is only the service's page.
    if (parseRouteLink(webPath).query.get('dest') === 'library') {
      this.#context.opener.openPath(webPath);
      return;
    }
    await this.#open(this.#context.pageFor('upload') ?? placeholder({ feature: 'upload', webPath }));
  }

  async scan(): Promise<void> {
    const page = this.#context.pageFor('scan');
    if (page) await this.#open(page);
  }

  /** A web page asks to show a work as large as the screen. */
  async viewImage(workId: string): Promise<void> {
    const work = worksOf(this.#context.controller.api).ofId(workId);
    await this.#open((close) => <ImageViewer target={{ work }} onClose={() => close()} />);
  }

  /** For what a web page asks and the app cannot do yet. */
  async showPlaceholder(request: FeatureRequest): Promise<void> {
    await this.#open(placeholder(request));
  }

  async openNotifications(): Promise<void> {
    const { badge, closed, controller, navigation, pageFor, web } = this.#context;
    const page = pageFor('notifications');
    if (!page) {
      // A second press closes what the first has opened: that of a double tap does not count.
      const now = controller.deps.clock.elapsed();
      const isDoubleTap = now - this.#lastBellAt < doubleTapMs;
      this.#lastBellAt = now;
      if (isDoubleTap) return;
      // The list is the web page's: a native screen would hide it.
      navigation.showWeb();
      web.openNotifications();
      // By then the page has told the service what the user has seen.
      setTimeout(() => closed.aborted || void badge.refresh(), pageReadsMs);
      return;
    }
    if (!(await this.#open(page))) return;
    badge.clear();
    await badge.refresh();
  }

  async openSettings(webPath = '/settings'): Promise<void> {
    const { controller, opener, pageFor } = this.#context;
    const page = controller.isGuest.value ? undefined : pageFor('settings');
    if (page) await this.#open((close) => page(close, parseRouteLink(webPath)));
    else opener.openPath(webPath);
  }

  async signIn(): Promise<void> {
    await openGuestLogin(this.#context.controller);
  }

  /** Whether one of these pages is open, be it under others. */
  get isOpen(): boolean {
    return layers.layers.some(({ id, leaving }) => id === this.#lastPageId && !leaving);
  }

  /** False when another page was open, or the shell has gone since. */
  async #open(page: ActionPage): Promise<boolean> {
    const { closed } = this.#context;
    if (this.isOpen || closed.aborted) return false;
    const closing = pushPage<ActionResult>(page);
    this.#lastPageId = layers.top?.id;
    const result = await closing;
    if (closed.aborted) return false;
    if (result) this.#goOn(result);
    return true;
  }

  #goOn(result: ActionResult): void {
    const { controller, opener, web } = this.#context;
    if (result.reloadsAccount) void controller.accounts.refresh(true);
    if (result.path && result.isWebPath) opener.openPath(result.path);
    else if (result.path) opener.openRoute(result.path);
    else if (result.reloadsWeb) web.reload();
  }
}

const placeholder =
  (request: FeatureRequest): ActionPage =>
  (close) => <FeaturePlaceholderPage {...request} onClose={close} />;
