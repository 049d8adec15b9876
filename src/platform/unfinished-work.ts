import type { UnfinishedWork } from './dependencies.ts';

const ask = (event: BeforeUnloadEvent) => event.preventDefault();

export function createUnfinishedWork(): UnfinishedWork {
  const screen = new AwakeScreen();
  const awake = new Set<object>();
  const losses = new Map<object, string>();
  const askIf = (isWanted: boolean) => {
    // Only while needed: a page with this listener never gets into the browser's page cache.
    if (isWanted) window.addEventListener('beforeunload', ask);
    else window.removeEventListener('beforeunload', ask);
  };
  return {
    keepAwake(owner, isWanted) {
      if (isWanted) awake.add(owner);
      else awake.delete(owner);
      screen.keep(awake.size > 0);
    },
    askBeforeLeaving(owner, loss) {
      if (loss) losses.set(owner, loss);
      else losses.delete(owner);
      askIf(losses.size > 0);
    },
    get losses() {
      return [...losses.values()];
    },
    async leaveUnasked(leave) {
      askIf(false);
      const isLeaving = await leave();
      if (!isLeaving) askIf(losses.size > 0);
      return isLeaving;
    },
  };
}

/**
 * Requests one wake lock at a time, and checks after each answer whether it is still wanted. Otherwise a lock could
 * stay that nobody releases.
 */
class AwakeScreen {
  #isWanted = false;
  #isAsking = false;
  #lock: WakeLockSentinel | undefined;

  constructor() {
    // The phone takes the lock back whenever the page is hidden.
    document.addEventListener('visibilitychange', () => void this.#settle());
  }

  keep(isWanted: boolean): void {
    this.#isWanted = isWanted;
    void this.#settle();
  }

  async #settle(): Promise<void> {
    if (this.#isAsking) return;
    if (this.#lock?.released) this.#lock = undefined;
    if (!this.#isWanted) {
      const held = this.#lock;
      this.#lock = undefined;
      await held?.release();
      return;
    }
    if (this.#lock || document.visibilityState !== 'visible') return;
    this.#isAsking = true;
    // Where it is refused, as with a low battery, the screen goes dark as always.
    this.#lock = await navigator.wakeLock?.request('screen').catch(() => undefined);
    this.#isAsking = false;
    if (!this.#isWanted) await this.#settle();
  }
}
