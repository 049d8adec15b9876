import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onChange } from '../../state/on-change.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { Work } from '../work.ts';
import { DetailSheetState } from './detail-sheet-state.ts';
import { StageSwipe } from './stage-swipe.ts';
import { WorkActions } from './work-actions.ts';
import { WorkLoader } from './work-loader.ts';

interface DetailPage {
  /** The list out of which the work was opened. */
  readonly images: readonly Work[];
  readonly initialIndex: number;
  readonly onClose: () => void;
  /** Calls back once the browser has drawn the present state. */
  readonly afterDrawing: (listener: () => void) => void;
}

/** One work out of a list, with the way to its neighbours. */
export class ArtworkDetailState extends ScreenState {
  readonly #app: AppScope;
  readonly #onClose: () => void;
  readonly #currentImage: Signal<Work>;
  readonly currentImage: ReadonlySignal<Work>;
  /** Deleted works leave the list, except the one on display. */
  readonly images: ReadonlySignal<readonly Work[]>;
  readonly index = computed(() => this.images.value.indexOf(this.currentImage.value));
  readonly #mirrored = signal(false);
  readonly mirrored: ReadonlySignal<boolean> = this.#mirrored;
  readonly #quarterTurns = signal(0);
  /** Clockwise, 0 to 3. */
  readonly quarterTurns: ReadonlySignal<number> = this.#quarterTurns;

  readonly stage: StageSwipe;
  readonly sheet = new DetailSheetState();
  readonly loader: WorkLoader;
  readonly #actions = new Map<Work, WorkActions>();
  #runningActions = 0;
  /** A guest has signed in: the page must reload, as it still shows the replies for a guest. */
  #reloadPending = false;

  constructor(app: AppScope, { images, initialIndex, onClose, afterDrawing }: DetailPage) {
    super();
    this.#app = app;
    this.#onClose = onClose;
    this.#currentImage = signal(images[initialIndex]!);
    this.currentImage = this.#currentImage;
    const all = [...new Set(images)];
    this.images = computed(() => all.filter((work) => !work.gone.value || work === this.currentImage.value));
    this.stage = new StageSwipe({
      has: (step) => this.#neighbour(step) !== undefined,
      show: (step) => this.show(step),
      afterDrawing,
    });
    this.register(() => this.stage.close());
    this.loader = new WorkLoader(app, this.#isInFront);
    this.include(this.loader);
    this.register(
      onChange(app.session, () => {
        this.#reloadPending = true;
        this.#refreshCurrentImage();
      }),
    );
    this.register(this.sheet.isExpanded.subscribe((isExpanded) => isExpanded && void this.load()));
  }

  readonly #isInFront = (work: Work): boolean => this.isShown && work === this.currentImage.peek();

  /** Loads what is still missing of the work, also what failed before. */
  async load(): Promise<void> {
    await this.loader.load(this.currentImage.peek());
  }

  async comeBack(): Promise<void> {
    await this.loader.follow(this.currentImage.peek());
  }

  #neighbour(step: number): Work | undefined {
    return this.images.peek()[this.index.peek() + step];
  }

  /** Goes on to a neighbour; at the end of the row nothing happens. */
  show(step: 1 | -1): void {
    const next = this.#neighbour(step);
    if (!next) return;
    batch(() => {
      this.#currentImage.value = next;
      this.#mirrored.value = false;
      this.#quarterTurns.value = 0;
      this.sheet.setExpanded(false);
    });
    void this.load();
  }

  mirror(): void {
    this.#mirrored.value = !this.#mirrored.peek();
  }

  turn(): void {
    this.#quarterTurns.value = (this.#quarterTurns.peek() + 1) % 4;
  }

  /** Each work keeps its actions: one may still be running when the user comes back to it. */
  actionsOf(work: Work): WorkActions {
    const actions =
      this.#actions.get(work) ??
      new WorkActions(this.#app, work, {
        loader: this.loader,
        during: (action) => this.#during(action),
        onDeleted: () => {
          if (this.#isInFront(work)) this.#onClose();
        },
        isInFront: this.#isInFront,
      });
    this.#actions.set(work, actions);
    return actions;
  }

  /**
   * Runs an action on which a guest may sign in. The page reloads only after it: an earlier reply could undo
   * its result.
   */
  async #during(action: () => Promise<unknown>): Promise<void> {
    this.#runningActions++;
    try {
      await action();
    } finally {
      this.#runningActions--;
      this.#refreshCurrentImage();
    }
  }

  #refreshCurrentImage(): void {
    if (!this.#reloadPending || this.#runningActions > 0 || !this.isShown) return;
    this.#reloadPending = false;
    this.loader.forget();
    void this.load();
  }
}
