import type { ComponentType } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { followUpdate, restartApp } from '../../platform/restart-app.ts';
import { FilledButton } from '../inputs/buttons.tsx';
import { confirmDropInput } from '../layers/dialogs.tsx';
import { hasUnsavedWork, usePageClose } from '../layers/layers.tsx';
import { AppWordmark } from '../look/wordmark.tsx';
import { LoadErrorView } from './load-failures.tsx';
import { NoticePage, OfflineNotice } from './notice-page.tsx';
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
    const [state, setState] = useState<'loading' | 'failed' | 'outdated' | 'retrying' | 'ready'>('loading');
    // The value at this render: when the code arrives before the effect runs, the view has to render again.
    const Loaded = loaded;
    useEffect(() => {
      if (state !== 'loading' || Loaded) return;
      loadOnce().then(
        () => setState('ready'),
        async () => setState((await followUpdate(hasUnsavedWork)) ? 'outdated' : 'failed'),
      );
    }, [state]);
    const retry = async (isTapped?: boolean) => {
      setState('retrying');
      const isThere = await loadOnce().then(
        () => true,
        async () => (await mayRestart(isTapped)) && restartApp(),
      );
      setState(isThere ? 'ready' : state);
    };
    if (Loaded) return <Loaded {...props} />;
    if (state !== 'failed' && state !== 'outdated') return <LoadErrorView />;
    return <NotLoaded isOutdated={state === 'outdated'} onRetry={(isTapped) => void retry(isTapped)} />;
  }
  return Object.assign(View, {
    preload: () => loadOnce().catch(() => {}),
    isLoaded: () => loaded !== undefined,
  });
}

/** Unsaved words go only if the user says so, never by itself when the network is back. */
const mayRestart = async (isTapped = false): Promise<boolean> =>
  !hasUnsavedWork() || (isTapped && (await confirmDropInput()));

interface NotLoadedProps {
  readonly isOutdated: boolean;
  readonly onRetry: (isTapped?: boolean) => void;
}

/** In a pushed page it has a top bar, for the back button that the missing page would have had. */
function NotLoaded({ isOutdated, onRetry }: NotLoadedProps) {
  const close = usePageClose();
  const notice = isOutdated ? (
    <NoticePage
      art={<AppWordmark height={44} />}
      title="有新版本"
      text="重新加载后才能打开这个页面。请先保存填写的内容，等上传完成。"
      testId="new-build"
    >
      <FilledButton label="重新加载" testId="new-build-load" onTap={() => onRetry(true)} />
    </NoticePage>
  ) : (
    <OfflineNotice title="页面没有打开" message="请检查网络后重试。" onRetry={onRetry} />
  );
  return close ? (
    <FeaturePage title="" onBack={close}>
      {notice}
    </FeaturePage>
  ) : (
    notice
  );
}
