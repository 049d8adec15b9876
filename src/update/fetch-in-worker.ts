import { readHostSettings } from '../platform/host-settings.ts';
import { WorkerCalls } from '../platform/worker-calls.ts';
import { type FetchPackage, networkFault } from './fetch-package.ts';
import type { PackageFunctions } from './package-worker.ts';

const worker = new WorkerCalls<PackageFunctions>(
  () => new Worker(new URL('./package-worker.ts', import.meta.url), { type: 'module' }),
);

export const fetchInWorker: FetchPackage = async (order, stopped, onProgress) => {
  const { port1: port, port2: portOfWorker } = new MessageChannel();
  port.onmessage = ({ data }: MessageEvent<number>) => onProgress(data);
  // The worker is asked to stop, not terminated: it has to delete its file first.
  const stop = () => port.postMessage('stop');
  stopped.addEventListener('abort', stop);
  try {
    return await worker.call('fetchFor', [readHostSettings(), order, portOfWorker]);
  } catch {
    // The worker's script could not be loaded.
    return { fault: networkFault, hasHostFailed: false };
  } finally {
    stopped.removeEventListener('abort', stop);
    port.close();
  }
};
