import type { AppDependencies, Clock } from '../platform/dependencies.ts';
import { showSnackMessage } from '../ui/layers/messages.tsx';

/** How long a press of back at the end waits for the second one, which leaves the app. */
const secondPressMs = 2000;

/** Counts presses of back where nothing is left to go back to. */
export class LastBack {
  readonly #clock: Clock;
  #pressedAt = Number.NEGATIVE_INFINITY;

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  /** True for the second press in a row. */
  press(): boolean {
    const now = this.#clock.elapsed();
    const isSecond = now - this.#pressedAt < secondPressMs;
    this.#pressedAt = now;
    return isSecond;
  }
}

export function answerLastBack(isSecond: boolean, { closeApp }: Pick<AppDependencies, 'closeApp'>): void {
  if (isSecond) closeApp();
  else showSnackMessage('再按一次退出 Tavlo', { ms: secondPressMs });
}
