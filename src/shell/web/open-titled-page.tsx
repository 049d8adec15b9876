import { pushPage } from '../../ui/layers/layers.tsx';
import { lazyView } from '../../ui/pages/lazy-view.tsx';
import type { AppController } from '../app-controller.ts';

const TitledPage = lazyView(() => import('./titled-page.tsx').then((module) => module.TitledPage));

/** Opens a page of the service over everything, with a title above it. */
export function openTitledPage(controller: AppController, title: string, path: string): void {
  void pushPage(() => <TitledPage controller={controller} title={title} path={path} />, { label: title });
}
