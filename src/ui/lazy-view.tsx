import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { LoadErrorView } from './page-frames.tsx';

/** A view whose code is loaded when it is first shown. What has loaded once is drawn at once. */
export function lazyView<Props extends object>(
  load: () => Promise<ComponentType<Props>>,
): ComponentType<Props> {
  let loaded: ComponentType<Props> | undefined;
  return function LazyView(props: Props) {
    const [state, setState] = useState<'loading' | 'failed' | 'ready'>(loaded ? 'ready' : 'loading');
    useEffect(() => {
      if (state !== 'loading') return;
      load().then(
        (view) => {
          loaded = view;
          setState('ready');
        },
        () => setState('failed'),
      );
    }, [state]);
    const View = loaded;
    if (View) return <View {...props} />;
    const message = state === 'failed' ? '页面没有加载成功，请检查网络后重试。' : undefined;
    return <LoadErrorView message={message} onRetry={() => setState('loading')} />;
  };
}
