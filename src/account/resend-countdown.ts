import { type ReadonlySignal, signal } from '@preact/signals';
import type { Clock } from '../platform/dependencies.ts';

/**
 * The seconds until another code may be sent. They are computed from clocks, as timers stop while the user
 * reads the code in another app.
 */
export class ResendCountdown {
  readonly #clock: Clock;
  readonly #secondsLeft = signal(0);
  readonly secondsLeft: ReadonlySignal<number> = this.#secondsLeft;
  #timer: ReturnType<typeof setInterval> | undefined;

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  start(seconds: number): void {
    this.stop();
    const [now, elapsed] = [this.#clock.now(), this.#clock.elapsed()];
    const tick = () => {
      // The time of day may be set back meanwhile, and the other clock may stop while the phone sleeps: the
      // later one counts.
      const passed = Math.max(this.#clock.now() - now, this.#clock.elapsed() - elapsed);
      this.#secondsLeft.value = Math.max(0, Math.ceil(seconds - passed / 1000));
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
