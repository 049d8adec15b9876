import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { restartApp } from '../../platform/restart-app.ts';
import { usePageClose } from '../layers/layers.tsx';
import { LoadErrorView } from './load-failures.tsx';
import { OfflineNotice } from './notice-page.tsx';
import { FeaturePage } from './page-frames.tsx';

export type LazyView<Props> = ComponentType<Props> & {
  /** Loads the code before the view is first shown. If that fails, it is loaded when the view is shown. */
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
    // The value at this render: when the code arrives before the effect runs, the view has to render again.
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

/** In a pushed page it has a top bar, for the back button that the missing page would have had. */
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
