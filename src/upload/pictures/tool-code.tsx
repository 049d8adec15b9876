import collageWorker from '../collage/collage-worker.ts?worker&url';
import cuttingWorker from './cutting-worker.ts?worker&url';

/** Preloads the code that cuts pictures, so that it also works offline later. */
export const ToolCode = () => (
  <>
    <link rel="prefetch" href={cuttingWorker} />
    <link rel="prefetch" href={collageWorker} />
  </>
);
