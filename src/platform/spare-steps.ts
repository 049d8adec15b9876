interface SpareState {
  readonly spareStep: number;
}

/** So often can the user go back without a tap in between. */
const mostAhead = 5;

/**
 * Without close watchers the browser's back leads through the window's history, and out of the app. Steps without a
 * meaning are kept ahead there: whoever goes back from one changes nothing, and the app hears of it. The steps of web
 * pages in their frames lie in the same history.
 */
class SpareSteps {
  /** Of the present one; they count from 1, and 0 is the app's first step. */
  #number = (history.state as SpareState | null)?.spareStep ?? 0;
  /** Those that nothing lies between. */
  #ahead = this.#number;
  #listener: (() => void) | undefined;
  /** Goes on where the app itself went back, and came no further than from some of these steps. */
  #passed: (() => void) | undefined;

  constructor() {
    this.#mark('replaceState');
    window.addEventListener('popstate', ({ state }) => this.#popped(state));
    window.addEventListener('pageshow', ({ persisted }) => {
      // Safari can show the kept page at another step than the one it was left at. Nobody went back within the app.
      if (persisted) this.#moveTo((history.state as SpareState | null)?.spareStep ?? this.#number);
    });
    window.addEventListener('click', () => this.add(), true);
  }

  /** Behind the first one lies what was there before the app. */
  get areUsedUp(): boolean {
    return this.#number === 0;
  }

  onBack(listener: () => void): () => void {
    this.#listener = listener;
    return () => {
      this.#listener = undefined;
    };
  }

  /** At each tap one: browsers pass over steps that were made without. */
  add(): void {
    if (this.#ahead >= mostAhead || !navigator.userActivation.isActive) return;
    this.#ahead++;
    this.#number++;
    this.#mark('pushState');
  }

  #mark(way: 'pushState' | 'replaceState'): void {
    history[way]({ spareStep: this.#number } satisfies SpareState, '');
  }

  /** A web page has moved in its frame. A new step of its history lies after all of these. */
  pageMoved({ isStep }: { readonly isStep: boolean }): void {
    this.#passed = undefined;
    if (!isStep) return;
    this.#ahead = 0;
    this.add();
  }

  /** Back in the window's history, to the step of a web page; `passed` runs when that is still to come. */
  goBack(passed: () => void): void {
    this.#passed = passed;
    history.go(-Math.max(1, this.#ahead));
  }

  #popped(state: SpareState | null): void {
    // Safari forgets it where a web page has made a step.
    const steps = this.#moveTo(state?.spareStep ?? Math.max(0, this.#number - 1));
    if (steps <= 0) return;
    const passed = this.#passed;
    this.#passed = undefined;
    if (passed) passed();
    else this.#listener?.();
  }

  /** Gives how many steps back that was. */
  #moveTo(number: number): number {
    const steps = this.#number - number;
    this.#number = number;
    this.#ahead = Math.max(0, this.#ahead - steps);
    return steps;
  }
}

const needsThem = typeof window !== 'undefined' && !('CloseWatcher' in window);

/** Nothing where the browser asks the app before it goes back. */
export const spareSteps = needsThem ? new SpareSteps() : undefined;
