import { type ReadonlySignal, signal } from '@preact/signals';
import type { Clock } from '../../platform/dependencies.ts';
import type { ShellWebPage } from './shell-web-page.ts';

/** What a stay needs of the web page. */
export type WebHistory = Pick<ShellWebPage, 'position' | 'load' | 'goBack' | 'returnTo'>;

/** How the web page was left, for the way back. */
export type LeftWebPage =
  /** `position` in the page's own history, and `start`, the position at which the stay had begun. */
  | { readonly is: 'kept'; readonly position: number; readonly start: number }
  /** It was covered before it had loaded: its position in the history was not known yet. */
  | { readonly is: 'coming' }
  /** It was a former user's: it has to load anew. */
  | { readonly is: 'lost' };

/**
 * A web page that nobody sees starts to load only after this time, as it would slow down the first screen.
 */
const firstScreenMs = 3000;
/** A page that leads on within this time after it came to the front is no place to go back to. */
const glimpseMs = 3000;

/** The user's stay on the web page: from the page that it begins with, back leads out of it. */
export class WebStay {
  readonly #page: WebHistory;
  readonly #clock: Clock;
  readonly #path = signal('/');
  readonly path: ReadonlySignal<string> = this.#path;
  #start = 0;
  /** The stay begins with the next page that shows. */
  #isArriving = true;
  /** For a stay that goes on: the position at which it began. */
  #earlierStart: number | undefined;
  /** When the web page last came to the front without loading. It may lead on to another one at once. */
  #glimpsedAt = Number.NEGATIVE_INFINITY;
  #waiting: ReturnType<typeof setTimeout> | undefined;

  constructor(page: WebHistory, clock: Clock) {
    this.#page = page;
    this.#clock = clock;
  }

  /** Loads the page later, as it lies behind a native screen, which needs the processor first. */
  loadLater(path: string): void {
    this.#path.value = path;
    this.#waiting = setTimeout(() => this.#load(path), firstScreenMs);
  }

  /** The next page of this stay, or the first of another one. */
  open(path: string, { begins }: { readonly begins: boolean }): void {
    if (begins) this.#isArriving = true;
    this.#load(path);
    this.#glimpsedAt = Number.NEGATIVE_INFINITY;
  }

  /** Another stay begins with the page as it is. */
  beginHere(): void {
    if (this.#waiting) this.#load(this.#path.peek());
    this.#start = this.#page.position;
    this.#glimpsedAt = this.#clock.elapsed();
  }

  /** Loads the page again for another user. */
  reload(): void {
    this.#isArriving = true;
    this.#load(this.#path.peek());
  }

  /** How it is left if something covers it now. */
  get left(): LeftWebPage {
    return this.#isArriving
      ? { is: 'coming' }
      : { is: 'kept', position: this.#page.position, start: this.#start };
  }

  /** Goes on with an earlier stay, as far as its page is still there. */
  returnTo(path: string, left?: LeftWebPage): void {
    const isSame = path === this.#path.peek();
    const kept = left?.is === 'kept' ? left : undefined;
    if (isSame && kept?.position === this.#page.position) {
      this.#start = kept.start;
    } else if (!isSame || left?.is !== 'coming') {
      this.#isArriving = true;
      this.#earlierStart = kept?.start;
      if (kept && this.#page.returnTo(kept.position, path)) this.#path.value = path;
      else this.#load(path);
    }
    this.#glimpsedAt = Number.NEGATIVE_INFINITY;
  }

  /** One page back; false where the stay began. */
  goBack(): boolean {
    const canGoBack = !this.#isArriving && this.#page.position > this.#start;
    if (canGoBack) this.#page.goBack();
    return canGoBack;
  }

  /** False for a page from before the stay, to which the browser went back by itself: that ends the stay. */
  pageShown(path: string): boolean {
    const { position } = this.#page;
    const isPassing = this.#clock.elapsed() - this.#glimpsedAt < glimpseMs;
    const isBefore = !this.#isArriving && position < this.#start;
    if (this.#isArriving || isPassing || isBefore) this.#start = this.#earlierStart ?? position;
    this.#earlierStart = undefined;
    this.#isArriving = false;
    this.#path.value = path;
    return !isBefore;
  }

  close(): void {
    clearTimeout(this.#waiting);
  }

  #load(path: string): void {
    clearTimeout(this.#waiting);
    this.#waiting = undefined;
    this.#earlierStart = undefined;
    this.#path.value = path;
    this.#page.load(path);
  }
}
