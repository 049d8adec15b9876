import { type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { ArtworkApi } from '../artwork-api.ts';
import { setFavorite } from '../reactions.ts';
import type { Work } from '../work.ts';
import type { WorkOrigin } from '../work-origin.ts';
import { worksOf } from '../work-store.ts';
import { PictureRow } from './picture-row.ts';
import type { Step } from './row-swipe.ts';
import { ViewedWork, type ViewerQuality } from './viewed-work.ts';

/** A work out of the list in which it was found. */
export interface ViewedList extends Partial<WorkOrigin> {
  readonly work: Work;
  readonly quality?: ViewerQuality;
}

interface ViewerPosition {
  /** Counted from the work that was opened. */
  readonly place: number;
  readonly current: ViewedWork;
  /**
   * The last work that did load, and the step taken from it. It names the neighbours while `current` has no
   * reply.
   */
  readonly origin?: { readonly from: ViewedWork; readonly step: Step };
}

type ViewerApp = Pick<AppScope, 'api' | 'lowDataMode' | 'requireSignedIn' | 'handleApiErrorWithRecovery'>;

/** The work was deleted, or never existed. */
const isMissing = ({ isGone, code }: ApiError) => isGone || code === 'not_found';

/** Works in full size, one after another, as they stand in their list. */
export class ImageViewerState extends ScreenState {
  readonly #app: ViewerApp;
  readonly #list: ViewedList;
  readonly #onClose: () => void;
  readonly #works = new Map<string, ViewedWork>();
  readonly #position: Signal<ViewerPosition>;
  readonly position: ReadonlySignal<ViewerPosition>;
  readonly row = new PictureRow({
    has: (step) => this.idBeside(step) !== '',
    turn: (step) => this.goTo(step),
    turnsBySpeedAlone: true,
  });

  constructor(app: ViewerApp, list: ViewedList, onClose: () => void) {
    super();
    this.#app = app;
    this.#list = list;
    this.#onClose = onClose;
    this.#position = signal({ place: 0, current: this.viewed(list.work.imageId) });
    this.position = this.#position;
  }

  /**
   * Loads the work in view, then its neighbours: their replies name the works after them for a quick swipe.
   */
  async load(): Promise<void> {
    const { current } = this.#position.peek();
    await current.load();
    if (!this.isShown || this.#position.peek().current !== current) return;
    for (const id of [this.idBeside(1), this.idBeside(-1)]) {
      if (id && !this.viewed(id).reply.peek()) this.viewed(id).ask();
    }
  }

  /** What the viewer knows of a work; it loads when it comes into view. */
  viewed(imageId: string): ViewedWork {
    const known = this.#works.get(imageId);
    if (known) return known;
    const { handleApiErrorWithRecovery, api } = this.#app;
    const { source = 'single', query = {} } = this.#list;
    const work = worksOf(api).ofId(imageId);
    const viewed = new ViewedWork(
      work,
      (signal) => new ArtworkApi(api).fetchImageViewerItem(imageId, { source, query, signal }),
      async (error) => {
        if (!isMissing(error)) return handleApiErrorWithRecovery(error, { returnTo: work.path });
        // The work is gone: the one from which the user came has another neighbour now.
        this.#position.peek().origin?.from.ask();
        return false;
      },
    );
    this.register(() => viewed.close());
    this.#works.set(imageId, viewed);
    return viewed;
  }

  /** The id of what stands on that side; empty at the end of the list, and beside a work that was taken down. */
  idBeside(step: Step): string {
    const { current, origin } = this.#position.value;
    if (current.reply.value) return current.isTakenDown ? '' : current.idBeside(step);
    if (!origin) return '';
    if (step !== origin.step) return origin.from.work.imageId;
    const next = origin.from.idBeside(step);
    return next === current.work.imageId ? '' : next;
  }

  goTo(step: Step): void {
    const imageId = this.idBeside(step);
    if (!imageId) return;
    const { place, current, origin } = this.#position.peek();
    const next = this.viewed(imageId);
    this.#position.value = {
      place: place + step,
      current: next,
      origin: current.reply.peek() ? { from: current, step } : origin,
    };
    void this.load();
  }

  /**
   * The addresses of the work's picture, the sharpest last. An original loads slowly, so a smaller file comes
   * first.
   */
  linksOf(viewed: ViewedWork): readonly string[] {
    const { quality = 'display' } = this.#list;
    const isLowData = this.#app.lowDataMode.value;
    const wanted = viewed.imageUrl(quality, isLowData);
    const before = quality === 'original' && !isLowData ? viewed.imageUrl('high', isLowData) : '';
    const { hosts } = this.#app.api;
    return [...new Set([before, wanted])].filter((link) => hosts.parseTrustedUrl(link));
  }

  /** A work that was taken down leaves the user's favourites, and the viewer has nothing more to show. */
  async unfavoriteTakenDown(): Promise<void> {
    const { work } = this.#position.peek().current;
    await this.run(async () => {
      if ((await setFavorite(this.#app, work, false)) && this.isShown) this.#onClose();
    });
  }
}
