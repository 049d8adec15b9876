import { type ReadonlySignal, signal } from '@preact/signals';
import type { Clock, Lifecycle } from '../platform/dependencies.ts';
import { dayKeyYmd } from '../values/days.ts';
import { onChange } from './on-change.ts';

const minuteMs = 60_000;

/** Today and the minute of the day, as the phone's clock shows them; they go on while the screen is open. */
export class WallClock {
  readonly #clock: Clock;
  readonly #today = signal('');
  readonly today: ReadonlySignal<string> = this.#today;
  readonly #minute = signal(0);
  readonly minute: ReadonlySignal<number> = this.#minute;
  readonly #undo: () => void;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor({ clock, lifecycle }: { readonly clock: Clock; readonly lifecycle: Lifecycle }) {
    this.#clock = clock;
    this.#tick();
    // Timers sleep while the app is in the background.
    this.#undo = lifecycle.onResumed(() => this.#tick());
  }

  #tick(): void {
    const now = new Date(this.#clock.now());
    this.#today.value = dayKeyYmd(now);
    // Not the time since midnight: that is an hour off on the day when the clocks change.
    this.#minute.value = now.getHours() * 60 + now.getMinutes();
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => this.#tick(), minuteMs - (now.getTime() % minuteMs));
  }

  /** At midnight, `goTo` moves a screen that shows today on to the new day. Another chosen day stays. */
  leadOn(chosen: ReadonlySignal<string>, goTo: (today: string) => void): () => void {
    let before = this.#today.peek();
    return onChange(this.#today, (today) => {
      const wasToday = chosen.peek() === before;
      before = today;
      if (wasToday) goTo(today);
    });
  }

  stop(): void {
    clearTimeout(this.#timer);
    this.#undo();
  }
}
