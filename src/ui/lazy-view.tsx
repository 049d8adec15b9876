import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { usePageClose } from './layers.tsx';
import { OfflineNotice } from './notice-page.tsx';
import { FeaturePage, LoadErrorView } from './page-frames.tsx';

type LazyView<Props> = ComponentType<Props> & {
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
    const [state, setState] = useState<'loading' | 'failed' | 'ready'>('loading');
    useEffect(() => {
      if (state !== 'loading' || loaded) return;
      loadOnce().then(
        () => setState('ready'),
        () => setState('failed'),
      );
    }, [state]);
    const Loaded = loaded;
    if (Loaded) return <Loaded {...props} />;
    return state === 'failed' ? <NotLoaded onRetry={() => setState('loading')} /> : <LoadErrorView />;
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
