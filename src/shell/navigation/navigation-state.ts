import { computed, type ReadonlySignal } from '@preact/signals';
import type { OpenRouteOptions } from '../../app-scope.ts';
import type { Clock } from '../../platform/dependencies.ts';
import type { LayerOptions } from '../../ui/layers/layer-stack.ts';
import { LastBack } from '../last-back.ts';
import { DrawnScreens, type NativeScreen } from './drawn-screens.ts';
import { parseRouteLink, type RouteLink } from './links.ts';
import { isMainTabPath, type TabSlot } from './main-tabs.ts';
import { bookingScreenForPath, type NativePage, type NativeRoot } from './native-routes.ts';
import { isMiniAppsSectionPath, parentRoutePath } from './section-paths.ts';
import type { WebPageOwner } from './shell-web-page.ts';
import { type LeftWebPage, type WebHistory, WebStay } from './web-stay.ts';

/** Which links have something native, and how the pages among them open. */
export interface RouteTable {
  rootFor(link: RouteLink): NativeRoot | undefined;
  pageFor(link: RouteLink): NativePage | undefined;
  openPage(page: NativePage, link: RouteLink, options?: LayerOptions): void;
}

interface NavigationOptions {
  readonly web: WebHistory;
  readonly routes: RouteTable;
  readonly clock: Clock;
  /** The entries that the user has put into the navigation bar. */
  readonly slots: () => readonly TabSlot[];
  /** Back was pressed where nothing is left to go back to. The second press in a row closes the app. */
  readonly onLastBack: (isSecond: boolean) => void;
}

/** Somewhere that back returns to. */
interface Place {
  readonly path: string;
  /** For the web page: how it was left. */
  readonly web?: LeftWebPage;
}

const longestHistory = 50;

/** Where the user is in the app: on a native screen, or on the service's page that lies under it. */
export class NavigationState
  implements Pick<WebPageOwner, 'hasWayBack' | 'pageShown' | 'takeLink' | 'takesLink'>
{
  readonly #options: NavigationOptions;
  readonly #drawn = new DrawnScreens();
  readonly #web: WebStay;
  #history: readonly Place[] = [];
  readonly #lastBack: LastBack;

  /** All that are drawn, the shown one among them. */
  readonly screens: ReadonlySignal<readonly NativeScreen[]> = this.#drawn.all;
  /** `undefined` while the web page is to be seen. */
  readonly shown: ReadonlySignal<NativeScreen | undefined> = this.#drawn.shown;
  /** The in-app path of what is shown. */
  readonly route: ReadonlySignal<string> = computed(() => this.shown.value?.path ?? this.#web.path.value);

  constructor(options: NavigationOptions) {
    this.#options = options;
    this.#web = new WebStay(options.web, options.clock);
    this.#lastBack = new LastBack(options.clock);
  }

  /** Shows the first place. If that is a native screen, the web page behind it loads a little later. */
  start(path: string): void {
    const { routes } = this.#options;
    const link = parseRouteLink(path);
    const page = routes.pageFor(link);
    if (page) routes.openPage(page, link, { atOnce: true });
    // Back leads from such a page to the start page, not to the same again.
    const first = page ? '/' : path;
    const root = routes.rootFor(parseRouteLink(first));
    if (!root) {
      this.#web.open(first, { begins: true });
      return;
    }
    this.#drawn.open(root, first, { dropsShown: true });
    this.#web.loadLater(first);
  }

  close(): void {
    this.#web.close();
  }

  /** Opens an in-app path: a native page or screen where there is one, else the service's page. */
  open(path: string, { replace = false, returns = false, keepsWork }: OpenRouteOptions = {}): void {
    const { routes } = this.#options;
    const link = parseRouteLink(path);
    const page = routes.pageFor(link);
    if (page) {
      routes.openPage(page, link);
      return;
    }
    const before = this.#history.findLast((place) => place.path === path);
    const root = routes.rootFor(link);
    if (returns && root && root === this.shown.peek()?.root) return;
    if (replace && before) this.#returnTo(before, keepsWork);
    else if (!root) this.openWeb(path, { replace, keepsWork });
    else {
      const dropsShown = replace || path === this.shown.peek()?.path;
      if (!dropsShown) this.#remember();
      this.#drawn.open(root, path, { dropsShown, keepsWork });
    }
  }

  /** Opens the service's page of a path, also where a native screen would take it. */
  openWeb(path: string, { replace = false, keepsWork }: OpenRouteOptions = {}): void {
    // From one web page to the next, the page's own history knows the way back.
    const begins = this.shown.peek() !== undefined;
    if (begins && !replace) this.#remember();
    this.#web.open(path, { begins });
    this.#drawn.uncover({ dropsShown: replace, keepsWork });
  }

  /** Brings the web page to the front as it is. */
  showWeb(): void {
    if (!this.shown.peek()) return;
    this.#remember();
    this.#web.beginHere();
    this.#drawn.uncover({ dropsShown: false });
  }

  /** Back within the screen or page, then to where the user came from, then upwards. */
  readonly back = (): void => {
    const shown = this.shown.peek();
    if (shown?.backHandlers.toReversed().some((handler) => handler())) return;
    if (!shown && this.#web.goBack()) return;
    this.#leave(this.route.peek());
  };

  /** Back from this screen, or from the web page's stay that has come to it. */
  #leave(here: string): void {
    const parent = parentRoutePath(here);
    const isInSection = isMiniAppsSectionPath(here);
    // Below "更多" the way leads up through a tool before it leads out of it.
    const isUp = isInSection && isMiniAppsSectionPath(parent);
    const last = this.#history.at(-1);
    if (last && (!isUp || isMiniAppsSectionPath(last.path))) this.#returnTo(last);
    else if (!isInSection && isMainTabPath(here, this.#options.slots()))
      this.#options.onLastBack(this.#lastBack.press());
    else this.#goTo({ path: parent });
  }

  hasWayBack(): boolean {
    return this.#history.length > 0;
  }

  #remember(): void {
    const path = this.route.peek();
    const place = this.shown.peek() ? { path } : { path, web: this.#web.left };
    this.#history = [...this.#history, place].slice(-longestHistory);
  }

  #returnTo(place: Place, keepsWork = false): void {
    this.#history = this.#history.slice(0, this.#history.lastIndexOf(place));
    this.#goTo(place, keepsWork);
  }

  /** Shows a place as it was left, as far as it is still there. */
  #goTo({ path, web }: Place, keepsWork = false): void {
    const root = web ? undefined : this.#options.routes.rootFor(parseRouteLink(path));
    if (root) {
      this.#drawn.returnTo(root, path, { dropsShown: true, keepsWork });
      return;
    }
    this.#web.returnTo(path, web);
    this.#drawn.uncover({ dropsShown: true, keepsWork });
  }

  /** A screen that the user has left is done with: back does not lead there any more. */
  forget(screen: NativeScreen): void {
    const at = this.#history.findLastIndex(({ path, web }) => path === screen.path && !web);
    if (at >= 0) this.#history = this.#history.toSpliced(at, 1);
    this.#drawn.drop(screen);
  }

  /** Someone else uses the app now: screens left behind are theirs no more, and the web page loads anew. */
  changeUser({ redraws }: { readonly redraws: boolean }): void {
    this.#drawn.dropHidden({ redraws });
    this.#history = this.#history.map((place) => (place.web ? { ...place, web: { is: 'lost' } } : place));
    this.#web.reload();
  }

  pageShown(path: string): void {
    const here = this.route.peek();
    const isOfStay = this.#web.pageShown(path);
    if (!isOfStay && !this.shown.peek()) this.#leave(here);
  }

  /** Account pages, cards and the like open over the web page; other links lead on within it. */
  takesLink(path: string): boolean {
    const { routes } = this.#options;
    const link = parseRouteLink(path);
    const page = routes.pageFor(link);
    const root = this.shown.peek() ? undefined : routes.rootFor(link);
    const isOwn = root === 'moderation' || (root && bookingScreenForPath(link.path));
    return page !== 'artwork' && !!(page || isOwn);
  }

  takeLink(path: string): boolean {
    const isTaken = this.takesLink(path);
    if (isTaken) this.open(path);
    return isTaken;
  }
}
