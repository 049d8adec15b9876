import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import type { BegunOrder } from './begun-orders.ts';
import type { OrderDesk, OrderOutcome } from './order-desk.ts';

const betweenTriesMs = 2500;

/** 'ended': at least one order has ended, and the user was told. 'unknown': the service did not answer. */
export type CheckResult = 'ended' | 'open' | 'unknown';

interface ResultCheckOptions {
  readonly desk: OrderDesk;
  readonly wait: (ms: number) => Promise<void>;
  readonly onEnd: (outcome: OrderOutcome) => Promise<void>;
}

/** Asks the service how payments have ended, a few times over: it hears of them later than the buyer. */
export class ResultCheck {
  readonly #options: ResultCheckOptions;
  readonly #isRunning = signal(false);
  readonly isRunning: ReadonlySignal<boolean> = this.#isRunning;
  #triesLeft = 0;
  #running: Promise<CheckResult> | undefined;

  constructor(options: ResultCheckOptions) {
    this.#options = options;
  }

  /**
   * A call while a check runs joins that one, and prolongs it to the number of tries it asks for: the buyer
   * may have gone back and paid only now.
   */
  run(tries: number, orders: () => Promise<readonly BegunOrder[]>): Promise<CheckResult> {
    this.#triesLeft = Math.max(this.#triesLeft, tries);
    this.#running ??= this.#run(orders).finally(() => {
      this.#running = undefined;
      this.#triesLeft = 0;
      this.#isRunning.value = false;
    });
    return this.#running;
  }

  async #run(orders: () => Promise<readonly BegunOrder[]>): Promise<CheckResult> {
    this.#isRunning.value = true;
    for (;;) {
      this.#triesLeft--;
      const results = new Set<CheckResult | undefined>();
      for (const order of await orders()) results.add(await this.#ask(order));
      if (results.has('ended')) return 'ended';
      if (this.#triesLeft <= 0) return results.has('unknown') ? 'unknown' : 'open';
      await this.#options.wait(betweenTriesMs);
    }
  }

  /** Of an order that was given up the user only hears if it was paid all the same. */
  async #ask(order: BegunOrder): Promise<CheckResult | undefined> {
    const { desk, onEnd } = this.#options;
    try {
      const outcome = await desk.ask(order);
      if (order.isGivenUp && outcome.result !== 'paid') return undefined;
      if (outcome.result === 'open') return 'open';
      await onEnd(outcome);
      return 'ended';
    } catch (error) {
      if (!(error instanceof ApiError) || error.isSessionEnded) throw error;
      return 'unknown';
    }
  }
}
