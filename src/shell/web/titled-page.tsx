/*
 * Shows one in-app path in a web view that belongs to this screen, and back goes through that
 * view's history before it leaves the screen.
 */
import { useEffect } from 'preact/hooks';
import { useScreenState } from '../../state/use-screen-state.ts';
import { layers } from '../../ui/layers/layer-stack.ts';
import { useBack } from '../../ui/layers/layers.tsx';
import { FeaturePage } from '../../ui/pages/page-frames.tsx';
import type { AppController } from '../app-controller.ts';
import { WebPage } from './web-page.ts';
import { WebPageFrame } from './web-page-frame.tsx';

interface TitledPageProps {
  readonly controller: AppController;
  readonly title: string;
  readonly path: string;
}

/** A page of the service under a title of the app's, such as an agreement. */
export function TitledPage({ controller, title, path }: TitledPageProps) {
  const page = useScreenState(() => new WebPage(controller));
  useEffect(() => page.load(path), [page, path]);
  useBack(() => {
    // While a second page loads over the first, position is already 1, so back stops that load and
    // returns to the first page.
    if (page.position === 0) return false;
    page.goBack();
    return true;
  });
  return (
    <FeaturePage title={title} onBack={() => void layers.back()} testId="titled-page">
      <WebPageFrame page={page} />
    </FeaturePage>
  );
}
