/*
 * Shows a tapped work, either on a pushed native page or, where the `detail` feature is off, by
 * handing the work's path to the app. The detail screen is imported lazily, which keeps its module
 * out of this one's static imports.
 */
import { createElement } from 'preact';
import type { AppScope } from '../app-scope.ts';
import { pushPage } from '../ui/layers/layers.tsx';
import { lazyView } from '../ui/pages/lazy-view.tsx';
import type { Work } from './work.ts';
import type { WorkOrigin } from './work-origin.ts';

/** The page of a work. */
export const ArtworkDetail = lazyView(() =>
  import('./detail/artwork-detail-screen.tsx').then((module) => module.ArtworkDetailScreen),
);

/** Opens a work out of the list in which it was tapped. */
export function openArtworkFromList(
  app: Pick<AppScope, 'openPath' | 'isNativeFeatureOn'>,
  images: readonly Work[],
  initialIndex: number,
  { source = 'single', query = {} }: Partial<WorkOrigin> = {},
): void {
  // An index outside the list, as with an empty one, opens nothing.
  const work = images[initialIndex];
  if (!work) return;
  // The path stands for this work alone: neighbours, `source` and `query` are not passed on.
  if (!app.isNativeFeatureOn('detail')) {
    app.openPath(work.path);
    return;
  }
  const page = { images, initialIndex, source, query };
  void pushPage((close) => createElement(ArtworkDetail, { ...page, onClose: () => close() }));
}
