import type { AppDependencies } from '../../platform/dependencies.ts';
import { parseIncomingLink } from './incoming-link.ts';

/** No page takes longer than this to open, all timeouts included. */
const longestOpeningMs = 120_000;

/**
 * Other apps hand over whole addresses. The bare path is the app's own: it leads back to the uploads if the
 * phone ended the app behind the file picker.
 */
const pathOf = (link: string, service: AppDependencies['service']) =>
  link === '/upload' ? link : parseIncomingLink(link, service);

/**
 * The link that another app handed over, kept until its page has opened: through a sign-in, the steps that
 * the service asks for first, and a reload of the app.
 */
export class KeptLink {
  readonly #deps: Pick<AppDependencies, 'incomingLinks' | 'service' | 'clock'>;
  #link = '';
  #opened = { link: '', at: 0 };

  constructor(deps: Pick<AppDependencies, 'incomingLinks' | 'service' | 'clock'>) {
    this.#deps = deps;
  }

  /** A later link takes the place of an earlier one; false for one that leads nowhere in the app. */
  keep(link: string): boolean {
    if (!pathOf(link, this.#deps.service)) return false;
    this.#link = link;
    this.#deps.incomingLinks.keep(link);
    return true;
  }

  get isWaiting(): boolean {
    return this.#link !== '';
  }

  /** The path to open now. The link is no longer kept then. */
  take(): string | undefined {
    const link = this.#link;
    if (!link) return undefined;
    this.#link = '';
    this.#opened = { link, at: this.#deps.clock.elapsed() };
    this.#deps.incomingLinks.keep('');
    return pathOf(link, this.#deps.service);
  }

  /**
   * Keeps the link again while a guest signs in over its page: the phone may end the app while they look up a
   * code in another one. Gives the function that ends this. Does nothing once the page has been left.
   */
  hold(isOpen: (path: string) => boolean): () => void {
    const { link } = this.#opened;
    const path = link && pathOf(link, this.#deps.service);
    if (this.#link || !path || !isOpen(path)) return () => {};
    this.#deps.incomingLinks.keep(link);
    return () => {
      if (!this.#link) this.#deps.incomingLinks.keep('');
    };
  }

  /**
   * If the session has ended while the link's page was opening, the link is kept for after the next sign-in.
   */
  sessionEnded(): void {
    const { link, at } = this.#opened;
    this.#opened = { link: '', at: 0 };
    if (!this.#link && link && this.#deps.clock.elapsed() - at < longestOpeningMs) this.keep(link);
  }
}
