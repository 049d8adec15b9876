import { WorkerCalls } from '../../platform/worker-calls.ts';
import type { ScanFunctions } from './scan-worker.ts';

export interface CodeReader {
  /** Loads its code. */
  prepare(): Promise<void>;
  /** The texts of the codes in one picture of the camera. The frame is closed afterwards. */
  readFrame(frame: VideoFrame): Promise<readonly string[]>;
  /** A large picture takes seconds; once it is no longer wanted, live ones need not wait for its end. */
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
      // The worker has a reference of its own.
      frame.close();
    }
  },
  scanQrFromImageFile: (file, side, unwanted) => worker.call('scanQrFromImageFile', [file, side], unwanted),
};
