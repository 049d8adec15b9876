/** The functions of a worker. Arguments and results are copied between the threads, so they must be plain data. */
export type WorkerFunctions = Readonly<Record<string, (...args: never[]) => unknown>>;

export interface WorkerCall {
  readonly name: string;
  readonly args: never[];
}

export type WorkerAnswer = { readonly result: unknown } | { readonly failure: string };

const handedOver = new WeakMap<object, readonly Transferable[]>();

/** These parts of a function's result move to the page instead of being copied: here they are empty afterwards. */
export function handOver<Result extends object>(result: Result, ...parts: readonly Transferable[]): Result {
  handedOver.set(result, parts);
  return result;
}

/** In a worker: answers the calls of the page's `WorkerCalls`. */
export function serveCalls(functions: WorkerFunctions): void {
  const answer = (message: WorkerAnswer, parts: readonly Transferable[] = []) =>
    self.postMessage(message, { transfer: [...parts] });
  self.onmessage = async ({ data: { name, args } }: MessageEvent<WorkerCall>) => {
    try {
      const result = await functions[name]!(...args);
      answer({ result }, handedOver.get(Object(result)));
    } catch (error) {
      answer({ failure: String(error) });
    }
  };
}
