interface SpareState {
  readonly spareStep: number;
}

/** Shorter than the time between two presses. */
const samePressMs = 100;

/** How often the user can go back without a tap in between. */
const mostAhead = 5;

/**
 * Most browsers answer back by going back in the window's history, and so out of the app. This adds spare entries to
 * that history: going back from one shows nothing else, but the app hears of it and closes what is open. Web pages in
 * frames add their own entries to the same history.
 */
class SpareSteps {
  /** The number of the present entry. Spare entries count from 1; 0 is the entry in which the app started. */
  #number = (history.state as SpareState | null)?.spareStep ?? 0;
  /** How many spare entries the user can go back from before an entry of a web page comes. */
  #ahead = this.#number;
  #listener: (() => void) | undefined;
  #heardAt = Number.NEGATIVE_INFINITY;
  /** Set by `goBack`: runs when that has passed only spare entries, and has to go on. */
  #passed: (() => void) | undefined;

  constructor() {
    this.#mark('replaceState');
    window.addEventListener('popstate', ({ state }) => this.#popped(state));
    window.addEventListener('pageshow', ({ persisted }) => {
      // From its page cache, Safari can show the app at another entry than the one it was left at. The `popstate` that
      // follows must not count as the user's back.
      if (persisted) this.#moveTo((history.state as SpareState | null)?.spareStep ?? this.#number);
    });
    window.addEventListener('click', () => this.add(), true);
  }

  /** Going back once more would leave the app. */
  get areUsedUp(): boolean {
    return this.#number === 0;
  }

  onBack(listener: () => void): () => void {
    this.#listener = listener;
    return () => {
      this.#listener = undefined;
    };
  }

  /** Adds one entry at each tap: browsers skip entries that were added without a tap. */
  add(): void {
    if (this.#ahead >= mostAhead || !navigator.userActivation.isActive) return;
    this.#ahead++;
    this.#number++;
    this.#mark('pushState');
  }

  #mark(way: 'pushState' | 'replaceState'): void {
    history[way]({ spareStep: this.#number } satisfies SpareState, '');
  }

  /** A web page has navigated in its frame. With `isStep` that has added an entry, after all spare ones. */
  pageMoved({ isStep }: { readonly isStep: boolean }): void {
    this.#passed = undefined;
    if (!isStep) return;
    this.#ahead = 0;
    this.add();
  }

  /** Goes back in the window's history to an entry of a web page. `passed` runs if that is not reached yet. */
  goBack(passed: () => void): void {
    this.#passed = passed;
    history.go(-Math.max(1, this.#ahead));
  }

  /** Goes back to the entry in which the app started. */
  goToStart(reached: () => void): void {
    if (this.areUsedUp) reached();
    else this.goBack(() => this.goToStart(reached));
  }

  #popped(state: SpareState | null): void {
    // Safari loses the state of an entry in which a web page has navigated.
    const steps = this.#moveTo(state?.spareStep ?? Math.max(0, this.#number - 1));
    if (steps <= 0) return;
    const passed = this.#passed;
    this.#passed = undefined;
    if (passed) {
      passed();
      return;
    }
    this.#heardAt = performance.now();
    this.#listener?.();
  }

  /**
   * Whether the step back of a web page, begun at that time, comes from a press of which the app has heard already:
   * Firefox passes over entries in which nothing was touched, so that one press may go back in both.
   */
  hasHeardOf(began: number): boolean {
    return Math.abs(began - this.#heardAt) < samePressMs;
  }

  /** Notes the number of the entry that is now the present one. Returns how many entries back that is. */
  #moveTo(number: number): number {
    const steps = this.#number - number;
    this.#number = number;
    this.#ahead = Math.max(0, this.#ahead - steps);
    return steps;
  }
}

/** Elsewhere a `CloseWatcher` hears of the Escape key alone. */
const watcherHearsBack = () => 'CloseWatcher' in window && navigator.userAgent.includes('Android');

const needsThem = typeof window !== 'undefined' && !watcherHearsBack();

/** `undefined` on Android, where a `CloseWatcher` hears of the phone's back: the app closes by it once nothing is open. */
export const spareSteps = needsThem ? new SpareSteps() : undefined;
