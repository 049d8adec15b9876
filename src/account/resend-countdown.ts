import { type ReadonlySignal, signal } from '@preact/signals';
import type { Clock } from '../platform/dependencies.ts';

/**
 * The seconds until another code may be sent. They are reckoned from a deadline: timers sleep while the
 * user reads the code in another app.
 */
export class ResendCountdown {
  readonly #clock: Pick<Clock, 'now'>;
  readonly #secondsLeft = signal(0);
  readonly secondsLeft: ReadonlySignal<number> = this.#secondsLeft;
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(clock: Pick<Clock, 'now'>) {
    this.#clock = clock;
  }

  start(seconds: number): void {
    this.stop();
    const deadline = this.#clock.now() + seconds * 1000;
    const tick = () => {
      this.#secondsLeft.value = Math.max(0, Math.ceil((deadline - this.#clock.now()) / 1000));
      if (this.#secondsLeft.value === 0) clearInterval(this.#timer);
    };
    this.#timer = setInterval(tick, 1000);
    tick();
  }

  readonly stop = (): void => {
    clearInterval(this.#timer);
    this.#secondsLeft.value = 0;
  };
}
