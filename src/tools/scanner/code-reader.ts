import { WorkerCalls } from '../../platform/worker-calls.ts';
import type { ScanFunctions } from './scan-worker.ts';

export interface CodeReader {
  /** Loads the code of the worker. */
  prepare(): Promise<void>;
  /** The texts of the codes in one picture of the camera. The frame is closed afterwards. */
  readFrame(frame: VideoFrame): Promise<readonly string[]>;
  /** A large picture takes seconds. `unwanted` stops it, so that the live picture needn't wait for it. */
  scanQrFromImageFile(file: Blob, side: number, unwanted: AbortSignal): Promise<readonly string[]>;
}

/** Kept between two openings of the scanner, so that its code stays loaded. */
const worker = new WorkerCalls<ScanFunctions>(
  () => new Worker(new URL('./scan-worker.ts', import.meta.url), { type: 'module' }),
);

export const sharedQrScanner: CodeReader = {
  prepare: () => worker.call('prepare', []),
  async readFrame(frame) {
    try {
      return await worker.call('readFrame', [frame]);
    } finally {
      // This closes only this thread's reference: the worker has its own.
      frame.close();
    }
  },
  scanQrFromImageFile: (file, side, unwanted) => worker.call('scanQrFromImageFile', [file, side], unwanted),
};
