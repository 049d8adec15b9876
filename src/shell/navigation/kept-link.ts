import type { AppDependencies } from '../../platform/dependencies.ts';
import { parseIncomingLink } from './incoming-link.ts';

/** With all its waits, no page takes longer to open. */
const longestOpeningMs = 120_000;

/** From other apps come whole addresses; a bare path is where this one wants to go on after its picker. */
const pathOf = (link: string, service: AppDependencies['service']) =>
  link === '/upload' ? link : parseIncomingLink(link, service);

/**
 * The link that another app handed over, kept until its page has opened: over a sign-in, what the service
 * asks for first, and an app that is loaded anew.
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

  /** The path of the page, which is to open now. */
  take(): string | undefined {
    const link = this.#link;
    if (!link) return undefined;
    this.#link = '';
    this.#opened = { link, at: this.#deps.clock.elapsed() };
    this.#deps.incomingLinks.keep('');
    return pathOf(link, this.#deps.service);
  }

  /**
   * Whoever signs in over its page may lose the whole app meanwhile, as while a code is read in another one. Gives
   * what ends that; nothing is kept for who has left the page.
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

  /** The page that was just being opened was the first to hear of the end, and has not come. */
  sessionEnded(): void {
    const { link, at } = this.#opened;
    this.#opened = { link: '', at: 0 };
    if (!this.#link && link && this.#deps.clock.elapsed() - at < longestOpeningMs) this.keep(link);
  }
}
