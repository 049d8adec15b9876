import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { OpenRouteOptions } from '../../app-scope.ts';
import type { Clock } from '../../platform/dependencies.ts';
import type { BackHandler } from '../../ui/layers/layer-stack.ts';
import { LastBack } from '../last-back.ts';
import { parseRouteLink, type RouteLink } from './links.ts';
import { isMainTabPath, type TabSlot } from './main-tabs.ts';
import { bookingScreenForPath, type NativePage, type NativeRoot } from './native-routes.ts';
import { isMiniAppsSectionPath, parentRoutePath } from './section-paths.ts';
import type { ShellWebPage, WebPageOwner } from './shell-web-page.ts';

/** A native screen that is drawn; the number tells two openings of one path apart. */
export interface NativeScreen {
  readonly id: number;
  readonly root: NativeRoot;
  readonly path: string;
  /** What it has open closes first. */
  readonly backHandlers: BackHandler[];
  /** Whether something would be lost with it. */
  readonly unsavedWork: (() => boolean)[];
}

const without = (screens: readonly NativeScreen[], one: NativeScreen | undefined) =>
  screens.filter((screen) => screen !== one);
const holdsWork = ({ unsavedWork }: NativeScreen) => unsavedWork.some((hasSome) => hasSome());

/** Which links have something native, and how the pages among them open. */
export interface RouteTable {
  rootFor(link: RouteLink): NativeRoot | undefined;
  pageFor(link: RouteLink): NativePage | undefined;
  openPage(page: NativePage, link: RouteLink): void;
}

interface NavigationOptions {
  readonly web: Pick<ShellWebPage, 'position' | 'load' | 'goBack' | 'returnTo'>;
  readonly routes: RouteTable;
  readonly clock: Clock;
  /** The entries that the user has put into the navigation bar. */
  readonly slots: () => readonly TabSlot[];
  /** Back was pressed where nothing is left to go back to; the second time in a row it is meant. */
  readonly onLastBack: (isSecond: boolean) => void;
}

/** Somewhere that back returns to. */
interface Place {
  readonly path: string;
  /** For the web page: where its own history stood, and where this stay on it had begun. */
  readonly web?: { readonly position: number; readonly start: number };
}

/** The web page of a former user: it has to load anew. */
const notKept = { position: Number.POSITIVE_INFINITY, start: 0 };
/** A web page that was covered before it had come: where it stands among the others was not known yet. */
const onItsWay = { ...notKept };

/** Native screens that stay drawn, so that back finds them as they were left. */
const keptScreens = 5;
const longestHistory = 50;
/** Web pages share the processor with the app: one that nobody sees leaves it to the first screen. */
const firstScreenMs = 3000;
/** A page that leads on within this time after it came to the front is no place to go back to. */
const glimpseMs = 3000;

/** Where the user is in the app: on a native screen, or on the service's page that lies under it. */
export class NavigationState implements Pick<WebPageOwner, 'hasWayBack' | 'pageShown' | 'takeLink'> {
  readonly #options: NavigationOptions;
  readonly #screens = signal<readonly NativeScreen[]>([]);
  readonly #shown = signal<NativeScreen | undefined>(undefined);
  readonly #webPath = signal('/');
  #history: readonly Place[] = [];
  #webStart = 0;
  /** A stay on the web page begins with the next page that it shows. */
  #isArriving = true;
  /** Where that stay has begun already, when it is one that goes on. */
  #earlierStart: number | undefined;
  #uncoveredAt = Number.NEGATIVE_INFINITY;
  #lastId = 0;
  #waitingWeb: ReturnType<typeof setTimeout> | undefined;
  readonly #lastBack: LastBack;

  /** All that are drawn, the shown one among them. */
  readonly screens: ReadonlySignal<readonly NativeScreen[]> = this.#screens;
  /** None while the web page is to be seen. */
  readonly shown: ReadonlySignal<NativeScreen | undefined> = this.#shown;
  /** The in-app path of what is shown. */
  readonly route: ReadonlySignal<string> = computed(() => this.#shown.value?.path ?? this.#webPath.value);

  constructor(options: NavigationOptions) {
    this.#options = options;
    this.#lastBack = new LastBack(options.clock);
  }

  /** The first place. The web page loads behind a native screen too, once that has had its time. */
  start(path: string): void {
    const { routes } = this.#options;
    const link = parseRouteLink(path);
    const page = routes.pageFor(link);
    if (page) routes.openPage(page, link);
    // Back leads from such a page to the start page, not to the same again.
    const first = page ? '/' : path;
    const root = routes.rootFor(parseRouteLink(first));
    if (!root) {
      this.#loadWeb(first);
      return;
    }
    this.#showNew(root, first, []);
    this.#webPath.value = first;
    this.#waitingWeb = setTimeout(() => this.#loadWeb(first), firstScreenMs);
  }

  close(): void {
    clearTimeout(this.#waitingWeb);
  }

  /** Opens an in-app path: a native page or screen where there is one, else the service's page. */
  open(path: string, { replace = false, returns = false }: OpenRouteOptions = {}): void {
    const { routes } = this.#options;
    const link = parseRouteLink(path);
    const page = routes.pageFor(link);
    if (page) {
      routes.openPage(page, link);
      return;
    }
    const before = this.#history.findLast((place) => place.path === path);
    const root = routes.rootFor(link);
    if (returns && root && root === this.#shown.peek()?.root) return;
    if (replace && before) this.#returnTo(before);
    else if (!root) this.openWeb(path, { replace });
    else {
      const isLeft = replace || path === this.#shown.peek()?.path;
      if (!isLeft) this.#remember();
      const all = this.#screens.peek();
      const held = all.find((screen) => screen.root === root && holdsWork(screen));
      if (held) this.#show(held, without(all, held));
      else this.#showNew(root, path, isLeft ? this.#behind : all);
    }
  }

  /** Opens the service's page of a path, also where a native screen would take it. */
  openWeb(path: string, { replace = false }: OpenRouteOptions = {}): void {
    // From one web page to the next, the page's own history knows the way back.
    if (this.#shown.peek()) {
      if (!replace) this.#remember();
      this.#isArriving = true;
    }
    this.#loadWeb(path);
    this.#uncoverWeb(replace ? this.#behind : this.#screens.peek());
  }

  /** Brings the web page to the front as it is. */
  showWeb(): void {
    if (!this.#shown.peek()) return;
    if (this.#waitingWeb) this.#loadWeb(this.#webPath.peek());
    this.#remember();
    this.#webStart = this.#options.web.position;
    this.#uncoverWeb(this.#screens.peek());
    this.#uncoveredAt = this.#options.clock.elapsed();
  }

  /** Back within the screen or page, then to where the user came from, then upwards. */
  readonly back = (): void => {
    const { web } = this.#options;
    const shown = this.#shown.peek();
    if (shown?.backHandlers.toReversed().some((handler) => handler())) return;
    if (!shown && !this.#isArriving && web.position > this.#webStart) {
      web.goBack();
      return;
    }
    const here = this.route.peek();
    const parent = parentRoutePath(here);
    const isInSection = isMiniAppsSectionPath(here);
    // Below "更多" the way leads up through a tool before it leads out of it.
    const isUp = isInSection && isMiniAppsSectionPath(parent);
    const last = this.#history.at(-1);
    if (last && (!isUp || isMiniAppsSectionPath(last.path))) this.#returnTo(last);
    else if (!isInSection && isMainTabPath(here, this.#options.slots()))
      this.#options.onLastBack(this.#lastBack.press());
    else this.#goTo({ path: parent });
  };

  hasWayBack(): boolean {
    return this.#history.length > 0;
  }

  #remember(): void {
    const path = this.route.peek();
    const { position } = this.#options.web;
    const web = this.#isArriving ? onItsWay : { position, start: this.#webStart };
    const place = this.#shown.peek() ? { path } : { path, web };
    this.#history = [...this.#history, place].slice(-longestHistory);
  }

  #returnTo(place: Place): void {
    this.#history = this.#history.slice(0, this.#history.lastIndexOf(place));
    this.#goTo(place);
  }

  /** Shows a place as it was left, as far as it is still there. */
  #goTo({ path, web }: Place): void {
    const root = web ? undefined : this.#options.routes.rootFor(parseRouteLink(path));
    if (root) {
      const behind = this.#behind;
      const kept = behind.findLastIndex((screen) => screen.path === path);
      if (kept < 0) this.#showNew(root, path, behind);
      else {
        const [screen, later] = [behind[kept]!, behind.slice(kept + 1)];
        this.#show(screen, [...behind.slice(0, kept), ...later.filter(holdsWork)]);
      }
      return;
    }
    const isSame = path === this.#webPath.peek();
    if (isSame && web?.position === this.#options.web.position) {
      this.#webStart = web.start;
    } else if (!isSame || web !== onItsWay) {
      this.#isArriving = true;
      this.#earlierStart = web?.start;
      if (web && this.#options.web.returnTo(web.position, path)) this.#webPath.value = path;
      else this.#loadWeb(path);
    }
    this.#uncoverWeb(this.#behind);
  }

  /** The drawn screens that are not to be seen. */
  get #behind(): readonly NativeScreen[] {
    return without(this.#screens.peek(), this.#shown.peek());
  }

  #showNew(root: NativeRoot, path: string, behind: readonly NativeScreen[]): void {
    this.#show({ id: ++this.#lastId, root, path, backHandlers: [], unsavedWork: [] }, behind);
  }

  #show(screen: NativeScreen, behind: readonly NativeScreen[]): void {
    const all = [...behind, screen];
    // The first one is mostly the start page, to which every long walk returns.
    const spare = all.slice(1, -1).filter((one) => !holdsWork(one));
    const dropped = spare.slice(0, Math.max(0, all.length - keptScreens));
    batch(() => {
      this.#screens.value = all.filter((one) => !dropped.includes(one));
      this.#shown.value = screen;
    });
  }

  #uncoverWeb(behind: readonly NativeScreen[]): void {
    this.#uncoveredAt = Number.NEGATIVE_INFINITY;
    batch(() => {
      this.#screens.value = behind;
      this.#shown.value = undefined;
    });
  }

  #loadWeb(path: string): void {
    clearTimeout(this.#waitingWeb);
    this.#waitingWeb = undefined;
    this.#earlierStart = undefined;
    this.#webPath.value = path;
    this.#options.web.load(path);
  }

  /** A screen that the user has left is done with: back does not lead there any more. */
  forget(screen: NativeScreen): void {
    const at = this.#history.findLastIndex(({ path, web }) => path === screen.path && !web);
    if (at >= 0) this.#history = this.#history.toSpliced(at, 1);
    this.#screens.value = without(this.#screens.peek(), screen);
  }

  /** Someone else uses the app now: screens left behind are theirs no more, and the web page loads anew. */
  changeUser({ redraws }: { readonly redraws: boolean }): void {
    const shown = this.#shown.peek();
    if (shown && redraws) this.#showNew(shown.root, shown.path, []);
    else this.#screens.value = shown ? [shown] : [];
    this.#history = this.#history.map((place) => (place.web ? { ...place, web: notKept } : place));
    this.#isArriving = true;
    this.#loadWeb(this.#webPath.peek());
  }

  pageShown(path: string): void {
    const { clock, web } = this.#options;
    const isPassing = clock.elapsed() - this.#uncoveredAt < glimpseMs;
    if (this.#isArriving || isPassing) this.#webStart = this.#earlierStart ?? web.position;
    this.#earlierStart = undefined;
    this.#isArriving = false;
    this.#webPath.value = path;
  }

  /** Account pages, cards and the like open over the web page; other links lead on within it. */
  takeLink(path: string): boolean {
    const { routes } = this.#options;
    const link = parseRouteLink(path);
    const page = routes.pageFor(link);
    const root = this.#shown.peek() ? undefined : routes.rootFor(link);
    const isOwn = root === 'moderation' || (root && bookingScreenForPath(link.path));
    if (page === 'artwork' || !(page || isOwn)) return false;
    this.open(path);
    return true;
  }
}
