import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { restartApp } from '../../platform/restart-app.ts';
import { usePageClose } from '../layers/layers.tsx';
import { LoadErrorView } from './load-failures.tsx';
import { OfflineNotice } from './notice-page.tsx';
import { FeaturePage } from './page-frames.tsx';

export type LazyView<Props> = ComponentType<Props> & {
  /** Loads the code ahead of the first showing; a failure leaves that to the showing. */
  readonly preload: () => Promise<void>;
  readonly isLoaded: () => boolean;
};

/** A view whose code is loaded when it is first shown. What has loaded once is drawn at once. */
export function lazyView<Props extends object>(load: () => Promise<ComponentType<Props>>): LazyView<Props> {
  let loaded: ComponentType<Props> | undefined;
  const loadOnce = async () => {
    loaded ??= await load();
  };
  function View(props: Props) {
    const [state, setState] = useState<'loading' | 'failed' | 'retrying' | 'ready'>('loading');
    // As drawn: code that arrives between drawing and effect needs another drawing.
    const Loaded = loaded;
    useEffect(() => {
      if (state !== 'loading' || Loaded) return;
      loadOnce().then(
        () => setState('ready'),
        () => setState('failed'),
      );
    }, [state]);
    const retry = async () => {
      setState('retrying');
      const isThere = await loadOnce().then(
        () => true,
        () => restartApp(),
      );
      setState(isThere ? 'ready' : 'failed');
    };
    if (Loaded) return <Loaded {...props} />;
    return state === 'failed' ? <NotLoaded onRetry={() => void retry()} /> : <LoadErrorView />;
  }
  return Object.assign(View, {
    preload: () => loadOnce().catch(() => {}),
    isLoaded: () => loaded !== undefined,
  });
}

/** In a pushed page with the way back that the page itself would have. */
function NotLoaded({ onRetry }: { onRetry: () => void }) {
  const close = usePageClose();
  const notice = <OfflineNotice title="页面没有打开" message="请检查网络后重试。" onRetry={onRetry} />;
  return close ? (
    <FeaturePage title="" onBack={close}>
      {notice}
    </FeaturePage>
  ) : (
    notice
  );
}
