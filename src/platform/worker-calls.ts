import type { WorkerAnswer, WorkerFunctions } from './serve-calls.ts';

type ResultOf<Call> = Call extends (...args: never[]) => infer Result ? Awaited<Result> : never;

/** The worker's code could not be loaded, as without a network. Later it may be. */
export class WorkerNotLoaded extends Error {}

/**
 * A worker's functions, called from the page: one at a time, in their order. The worker starts with the first
 * call, and again when it is needed after its end. What it had in memory is lost by then.
 */
export class WorkerCalls<Functions extends WorkerFunctions> {
  readonly #start: () => Worker;
  #worker: Worker | undefined;
  #last: Promise<unknown> = Promise.resolve();
  #breakOff: (reason: unknown) => void = () => {};

  /** Bundlers find a worker's file only where `new Worker(new URL(…))` stands in one piece. */
  constructor(start: () => Worker) {
    this.#start = start;
  }

  /** Aborting a running call ends the worker: nothing else stops it in the middle of a picture. */
  call<Name extends keyof Functions & string>(
    name: Name,
    args: Parameters<Functions[Name]>,
    signal?: AbortSignal,
  ): Promise<ResultOf<Functions[Name]>> {
    const result = this.#last.then(() => this.#run(name, args, signal));
    this.#last = result.catch(() => {});
    return result as Promise<ResultOf<Functions[Name]>>;
  }

  /** Frees all that the worker holds. A call that still runs fails. */
  end(reason: unknown = new Error('The worker was ended.')): void {
    this.#worker?.terminate();
    this.#worker = undefined;
    this.#breakOff(reason);
  }

  async #run(name: string, args: readonly unknown[], signal: AbortSignal | undefined): Promise<unknown> {
    signal?.throwIfAborted();
    this.#worker ??= this.#start();
    const worker = this.#worker;
    const abort = () => this.end(signal?.reason);
    signal?.addEventListener('abort', abort);
    try {
      return await new Promise((resolve, reject) => {
        this.#breakOff = reject;
        worker.onmessage = ({ data }: MessageEvent<WorkerAnswer>) => {
          if ('failure' in data) reject(new Error(data.failure));
          else resolve(data.result);
        };
        // Only errors of loaded code come with details.
        worker.onerror = (event) =>
          this.end(event instanceof ErrorEvent ? new Error('The worker broke off.') : new WorkerNotLoaded());
        // A port can't be copied.
        const ports = args.filter((arg) => arg instanceof MessagePort);
        worker.postMessage({ name, args }, ports);
      });
    } finally {
      signal?.removeEventListener('abort', abort);
    }
  }
}
