import collageWorker from '../collage/collage-worker.ts?worker&url';
import cuttingWorker from './cutting-worker.ts?worker&url';

/** The browser keeps the code that cuts pictures: it may first be needed where there is no network. */
export const ToolCode = () => (
  <>
    <link rel="prefetch" href={cuttingWorker} />
    <link rel="prefetch" href={collageWorker} />
  </>
);
