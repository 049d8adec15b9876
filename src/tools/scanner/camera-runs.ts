import { type ReadonlySignal, signal } from '@preact/signals';
import type { CameraFault, LiveCamera, OpenCamera } from '../../platform/camera.ts';

/** The pauses between tries: another app may need a moment to release the camera. */
const pausesMs = [300, 1000, 2000];

/**
 * Turns the camera on and off. A camera that opens when the scanner no longer wants it is turned off at once.
 * Only one request to the system runs at a time.
 */
export class CameraRuns {
  readonly #open: OpenCamera;
  readonly #live = signal<LiveCamera | undefined>(undefined);
  readonly live: ReadonlySignal<LiveCamera | undefined> = this.#live;
  #newest = 0;
  #opening: Promise<unknown> = Promise.resolve();

  constructor(open: OpenCamera) {
    this.#open = open;
  }

  /** Gives why the camera could not start; nothing when it runs, or is no longer wanted. */
  async start(onEnded: () => void): Promise<CameraFault | undefined> {
    this.stop();
    const run = this.#newest;
    for (const pause of [0, ...pausesMs]) {
      if (pause) await new Promise((done) => setTimeout(done, pause));
      await this.#opening;
      if (run !== this.#newest) return undefined;
      const opening = this.#open();
      this.#opening = opening;
      const camera = await opening;
      if (typeof camera === 'string') {
        if (camera === 'busy') continue;
        return run === this.#newest ? camera : undefined;
      }
      if (run !== this.#newest) {
        camera.stop();
        return undefined;
      }
      camera.onEnded(() => run === this.#newest && onEnded());
      this.#live.value = camera;
      return undefined;
    }
    return run === this.#newest ? 'busy' : undefined;
  }

  stop(): void {
    this.#newest++;
    this.#live.peek()?.stop();
    this.#live.value = undefined;
  }
}
