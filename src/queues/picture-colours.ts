import { type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../app-scope.ts';
import { WorkerCalls } from '../platform/worker-calls.ts';
import type { ColoursFunctions } from './colours-worker.ts';
import type { PlanItem } from './shoot-plan.ts';

const none: readonly string[] = [];

/** The main colours of a plan's pictures, found one after the other while the plan is read. */
export class PictureColours {
  readonly #app: Pick<AppScope, 'api' | 'images'>;
  readonly #found = new Map<string, Signal<readonly string[]>>();
  readonly #done = new Set<string>();
  /** In a worker, as the search would block the page while the user types. */
  readonly #worker = new WorkerCalls<ColoursFunctions>(
    () => new Worker(new URL('./colours-worker.ts', import.meta.url), { type: 'module' }),
  );
  #searches = 0;

  constructor(app: Pick<AppScope, 'api' | 'images'>) {
    this.#app = app;
  }

  /**
   * The colours of the picture with this link; empty until they are found. Each picture has a signal of its
   * own, so that only its row is redrawn.
   */
  of(link: string): ReadonlySignal<readonly string[]> {
    const list = this.#found.get(link) ?? signal(none);
    this.#found.set(link, list);
    return list;
  }

  /** Finds the colours of all visible items, each link once, until `stop` aborts. */
  async find(items: readonly PlanItem[], stop: AbortSignal): Promise<void> {
    this.#searches++;
    try {
      await this.#findEach(items, stop);
    } finally {
      if (--this.#searches === 0) this.#worker.end();
    }
  }

  async #findEach(items: readonly PlanItem[], stop: AbortSignal): Promise<void> {
    for (const { isVisible, thumbUrl } of items) {
      const link = isVisible ? thumbUrl : '';
      if (stop.aborted) return;
      if (link === '' || this.#done.has(link)) continue;
      const colours = await this.#coloursOf(link);
      if (!colours || stop.aborted) continue;
      this.#done.add(link);
      (this.of(link) as Signal<readonly string[]>).value = colours;
    }
  }

  /** `undefined` for a picture that can't be loaded now. */
  async #coloursOf(link: string): Promise<readonly string[] | undefined> {
    const { api, images } = this.#app;
    const url = api.hosts.parseTrustedUrl(link);
    if (!url) return none;
    // Otherwise the load would be cancelled when the picture's tile leaves the screen.
    images.retain(url);
    try {
      return await this.#worker.call('findColours', [await images.load(url)]);
    } catch {
      return undefined;
    } finally {
      images.release(url);
    }
  }
}
