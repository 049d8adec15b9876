import { type AppScope, AppScopeContext } from '../../app-scope.ts';
import { pushPage } from '../../ui/layers/layers.tsx';
import { lazyView } from '../../ui/pages/lazy-view.tsx';
import type { ViewerTarget } from './image-viewer-page.tsx';

/** The page for pictures in full size. */
export const ImageViewer = lazyView(() =>
  import('./image-viewer-page.tsx').then((module) => module.ImageViewerPage),
);

/** Shows a work, or one picture of its own, as large as the screen. Resolves when the user has closed it. */
export async function openImageViewer(app: AppScope, target: ViewerTarget): Promise<void> {
  await pushPage((close) => (
    <AppScopeContext.Provider value={app}>
      <ImageViewer target={target} onClose={() => close()} />
    </AppScopeContext.Provider>
  ));
}
