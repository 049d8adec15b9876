import { webPageAddress } from './host-addresses.ts';
import { readHostSettings } from './host-settings.ts';
import { spareSteps } from './spare-steps.ts';
import type {
  FileChooserRequest,
  FromPage,
  Message,
  PagePlace,
  PageScript,
  ToPage,
} from './web-page-messages.ts';

export type { FileChooserRequest, PageScript } from './web-page-messages.ts';

/** What a web view tells and asks its owner. Addresses are the service's own. */
export interface WebPageCallbacks {
  /** Whether a navigation that the page starts may go on; refused ones have no further event. */
  decideNavigation(url: URL): boolean | Promise<boolean>;
  /** The page is left without `decideNavigation`: by going back, by a reload, or for the reply to a form. */
  pageLeaving(url: URL | undefined): void;
  pageStarted(url: URL): void;
  pageFinished(url: URL): void;
  /** No connection, or a page that may not be shown. */
  connectionFailed(): void;
  /** The page itself arrived with a status of 400 or more. */
  httpFailed(url: URL, status: number): void;
  /** What the page posts on "TavloApp". */
  bridgeMessage(text: string): void;
  chooseFiles(request: FileChooserRequest): Promise<readonly File[]>;
  /** The phone's back, pressed while the page has the focus: the app itself hears nothing of it then. */
  backPressed(): void;
}

/** Shows pages of the service. It starts empty, and keeps its history for as long as it lives. */
export interface WebView {
  /** Put it where the pages are to show, once: a frame that is moved loads anew. */
  readonly element: HTMLElement;
  /** How many steps its history has behind the page that is shown. */
  readonly position: number;
  /** With `replace`, the new page takes the place of the shown one in the history. */
  load(url: URL, options?: { readonly replace?: boolean }): void;
  /** Gives up what is being loaded; the page that is shown stays. */
  stop(): void;
  goBack(steps?: number): void;
  runScript(script: PageScript): void;
  /** Ends the callbacks. The element stays visible until its parent is removed. */
  close(): void;
}

/** `userAgent` is what the service and its pages see. */
export type CreateWebView = (callbacks: WebPageCallbacks, userAgent: string) => WebView;

export const createWebView: CreateWebView = (callbacks, userAgent) => new FrameWebView(callbacks, userAgent);

/**
 * A frame with the service's pages. They come from the host under an origin of their own, so that neither side can
 * look into the other. The host puts a script at the start of each page, which exchanges messages with this view.
 */
class FrameWebView implements WebView {
  readonly element = document.createElement('iframe');
  readonly #callbacks: WebPageCallbacks;
  readonly #userAgent: string;
  readonly #pages = readHostSettings().pages;
  #position = -1;
  /** While going back: the position in the history that is to be reached. */
  #target: number | undefined;
  /** The pages of the history, by their positions. */
  readonly #addresses: string[] = [];
  #replaces = false;
  /** The next page adds a history entry. One that the shown page opens without a tap replaces it instead. */
  #isStepDue = false;
  #loadedAt = 0;
  /** The document in the frame, when it comes from the host. */
  #document: number | undefined;
  /** The browser shows a page of its own, for a lost connection. */
  #isLost = false;

  constructor(callbacks: WebPageCallbacks, userAgent: string) {
    this.#callbacks = callbacks;
    this.#userAgent = userAgent;
    this.element.dataset.webView = '';
    this.element.title = '网页';
    this.element.style.cssText = 'display: block; width: 100%; height: 100%; border: 0; background: #fff';
    // Pages may neither leave the frame nor open windows; camera, microphone and place are the app's alone.
    this.element.setAttribute(
      'sandbox',
      'allow-scripts allow-same-origin allow-forms allow-modals allow-downloads',
    );
    this.element.allow = ['autoplay', 'clipboard-write', 'fullscreen']
      .map((feature) => `${feature} ${this.#pages}`)
      .join('; ');
    this.element.addEventListener('load', this.#onLoad);
    window.addEventListener('message', this.#onMessage);
    if (spareSteps) window.addEventListener('popstate', this.#onStep);
  }

  get position(): number {
    return Math.max(0, this.#position);
  }

  load(url: URL, { replace = false } = {}): void {
    this.#replaces = replace || this.#isLost;
    this.#isStepDue = !this.#replaces;
    this.#target = undefined;
    // Reading `contentWindow` of the empty frame would make the browser create a window for nothing.
    const page = this.#loadedAt ? this.element.contentWindow : undefined;
    // The browser's clock is a little coarse.
    this.#loadedAt = performance.now() - 1;
    const address = webPageAddress(url, this.#userAgent);
    // A new `src` always adds a history entry, even after the browser's error page, which should have none.
    if (!page) this.element.src = address;
    else if (this.#replaces) page.location.replace(address);
    else page.location.href = address;
  }

  stop(): void {
    this.#post({ type: 'stop' });
  }

  goBack(steps = 1): void {
    const address = this.#addresses[this.#position - steps];
    // With the Navigation API the page reports this itself.
    if (address && !('navigation' in window)) this.#callbacks.pageLeaving(new URL(address));
    this.#return(steps);
  }

  #return(steps: number): void {
    this.#target = this.#position - steps;
    if (spareSteps) this.#stepBack();
    // The browser's error page gets no messages. But this frame made the last steps of the window's history.
    else if (this.#isLost) history.go(-steps);
    else this.#post({ type: 'back', steps });
  }

  /** Goes back step by step: spare entries of the app may lie in between. */
  readonly #stepBack = () => {
    if (!spareSteps || this.#target === undefined) return;
    const address = this.#addresses[this.#target];
    if (!spareSteps.areUsedUp) spareSteps.goBack(this.#stepBack);
    // One more step back in the window's history might leave the app: only the frame goes back.
    else if ('navigation' in window) this.#post({ type: 'back', steps: this.#position - this.#target });
    else if (address !== undefined) {
      this.#position = this.#target;
      this.load(new URL(address), { replace: true });
    }
  };

  /**
   * In history entries from before this frame, Chrome has stored no page for it. After going back to one, it also
   * forgets the frame's later pages, and nothing leads back to them. So after each step the page writes itself into the
   * present entry.
   */
  readonly #onStep = () => {
    setTimeout(() => {
      if (this.#position >= 0 && this.#target === undefined) this.#post({ type: 'keepPlace' });
    });
  };

  runScript(script: PageScript): void {
    this.#post({ type: 'run', script });
  }

  close(): void {
    window.removeEventListener('message', this.#onMessage);
    window.removeEventListener('popstate', this.#onStep);
    this.element.removeEventListener('load', this.#onLoad);
  }

  #post(message: Message<ToPage>): void {
    if (!this.#isLost) this.element.contentWindow?.postMessage({ ...message, webView: true }, this.#pages);
  }

  // Frames inside a page and foreign pages may post here too.
  readonly #onMessage = ({ source, origin, data }: MessageEvent<FromPage | undefined>) => {
    if (origin !== this.#pages || data?.webView !== true) return;
    if (data.type === 'gone') {
      // The document may have left the frame already: only its number tells which one it was.
      if (data.document === this.#document) this.#document = undefined;
    } else if (source === this.element.contentWindow) this.#take(data);
  };

  #take(message: FromPage): void {
    switch (message.type) {
      case 'started':
        // A page from before the last `load` may still arrive.
        if (this.#arrives(message) && performance.now() - message.age >= this.#loadedAt)
          this.#start(new URL(message.url), message.status);
        break;
      case 'here':
        this.#document = message.document;
        break;
      case 'finished':
        // While going back over several pages, the app was not told that this one has started.
        if (!spareSteps || this.#target === undefined) this.#callbacks.pageFinished(new URL(message.url));
        break;
      case 'moved': {
        const isAwaited = this.#target !== undefined;
        // The app waits for a page to load, but going back within the same document loads none.
        if (!this.#arrives(message) || !isAwaited) break;
        this.#start(new URL(message.url), 200);
        this.#callbacks.pageFinished(new URL(message.url));
        break;
      }
      case 'leaving':
        // With an address it is a reload or a return: if that fails, the browser's error page adds no history entry.
        this.#replaces = message.url !== undefined;
        this.#isStepDue = !this.#replaces;
        if (this.#isStepDue) this.#target = undefined;
        this.#callbacks.pageLeaving(message.url === undefined ? undefined : new URL(message.url));
        break;
      case 'navigation':
        void this.#decide(message.id, new URL(message.url));
        break;
      case 'files':
        void this.#chooseFiles(message.id, message.request);
        break;
      case 'bridge':
        this.#callbacks.bridgeMessage(message.text);
        break;
      case 'backPressed':
        this.#callbacks.backPressed();
        break;
      case 'tapped':
        this.#isStepDue = true;
        spareSteps?.add();
        break;
      case 'turnsBack':
        if (this.#position < 0) break;
        this.#position++;
        spareSteps?.pageMoved({ isStep: true });
        this.#return(1);
        break;
    }
  }

  #placeOf({ position, url, way }: PagePlace): number {
    const here = this.#position;
    // Firefox sometimes counts a new page as the first one, until the user goes back from it.
    const isMiscounted = way === 'page' && position !== undefined && position < here;
    if (isMiscounted && this.#addresses[here] === url) return here;
    if (position !== undefined && !isMiscounted) return position;
    if (way === 'part' || (way === 'page' && this.#isStepDue)) return here + 1;
    if (way !== 'back') return Math.max(0, here);
    const isForward = this.#addresses[here + 1] === url && this.#addresses[here - 1] !== url;
    return isForward ? here + 1 : Math.max(0, here - 1);
  }

  /** Notes the page's position in the history. False when the way back goes on from there. */
  #arrives(place: PagePlace & { readonly age?: number }): boolean {
    const position = this.#placeOf(place);
    const isUnasked = spareSteps && this.#target === undefined && position < this.#position;
    // The browser went back in a page that is covered: the user meant to close what covers it.
    if (
      isUnasked &&
      this.element.closest('[inert]') &&
      !spareSteps?.hasHeardOf(performance.now() - (place.age ?? 0))
    )
      queueMicrotask(() => this.#callbacks.backPressed());
    this.#isStepDue = false;
    spareSteps?.pageMoved({ isStep: position > Math.max(0, this.#position) });
    this.#position = position;
    this.#addresses[position] = place.url;
    if (spareSteps && this.#target !== undefined && position > this.#target) {
      this.#stepBack();
      return false;
    }
    this.#target = undefined;
    return true;
  }

  #start(url: URL, status: number): void {
    this.#replaces = false;
    this.#isLost = false;
    this.#callbacks.pageStarted(url);
    if (status >= 400) this.#callbacks.httpFailed(url, status);
  }

  async #decide(id: number, url: URL): Promise<void> {
    let proceed = false;
    try {
      proceed = await this.#callbacks.decideNavigation(url);
      if (proceed) this.#target = undefined;
    } finally {
      this.#post({ type: 'decision', id, proceed });
    }
  }

  async #chooseFiles(id: number, request: FileChooserRequest): Promise<void> {
    let files: readonly File[] = [];
    try {
      files = await this.#callbacks.chooseFiles(request);
    } finally {
      this.#post({ type: 'files', id, files });
    }
  }

  readonly #onLoad = async () => {
    const loadedAt = this.#loadedAt;
    if (!loadedAt) return;
    await whenMessagesAreRead();
    // Either the frame has a page from the host, or another one was requested meanwhile.
    if (this.#document !== undefined || loadedAt !== this.#loadedAt) return;
    if (this.#target !== undefined) this.#position = this.#target;
    else if (!this.#replaces) this.#position++;
    spareSteps?.pageMoved({ isStep: !this.#replaces && this.#target === undefined });
    this.#target = undefined;
    this.#isLost = true;
    this.#callbacks.connectionFailed();
  };
}

let lastMark = 0;

/** Resolves when all that was posted to this window until now has arrived. */
function whenMessagesAreRead(): Promise<void> {
  const mark = `read ${++lastMark}`;
  return new Promise((resolve) => {
    const heard = ({ source, data }: MessageEvent) => {
      if (source !== window || data !== mark) return;
      window.removeEventListener('message', heard);
      resolve();
    };
    window.addEventListener('message', heard);
    window.postMessage(mark, location.origin);
  });
}
