import type { PixelRect } from '../../images/pixels/pixel-rect.ts';
import { WorkerCalls } from '../../platform/worker-calls.ts';
import type { CollageFunctions, OpenedCollage } from './collage-worker.ts';

/** Decodes one collage and cuts pictures out of it. All parts are given in its own pixels. */
export interface CollageCutter {
  /** Fails when the file is no picture that this phone can read. */
  open(): Promise<OpenedCollage>;
  /** Each part without a frame of one colour, measured from the part's own corner. */
  trim(parts: readonly PixelRect[]): Promise<readonly PixelRect[]>;
  /** A small copy of a part, to look at. */
  show(part: PixelRect): Promise<Blob>;
  cut(part: PixelRect, type: string): Promise<Blob>;
  close(): void;
}

export function createCollageCutter(collage: Blob): CollageCutter {
  const worker = new WorkerCalls<CollageFunctions>(
    () => new Worker(new URL('./collage-worker.ts', import.meta.url), { type: 'module' }),
  );
  return {
    open: () => worker.call('open', [collage]),
    trim: (parts) => worker.call('trim', [parts]),
    show: (part) => worker.call('show', [part]),
    cut: (part, type) => worker.call('cut', [part, type]),
    close: () => worker.end(),
  };
}
