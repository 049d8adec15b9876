import { useLayoutEffect, useRef } from 'preact/hooks';
import { useIsInFront } from '../../ui/layers/layers.tsx';
import { OfflineNotice } from '../../ui/pages/notice-page.tsx';
import type { ShellWebPage } from '../navigation/shell-web-page.ts';
import { FeedSkeleton } from '../startup/start-up-pages.tsx';
import css from './web-page-frame.module.css';

interface WebPageFrameProps {
  readonly page: Pick<ShellWebPage, 'state' | 'element' | 'reload'>;
  /** A native screen lies over it. */
  readonly isCovered?: boolean;
}

/** A web page with what tells how its loading goes. */
export function WebPageFrame({ page, isCovered = false }: WebPageFrameProps) {
  const { isLoading, isArriving, hasLoaded, error } = page.state.value;
  const place = useRef<HTMLDivElement>(null);
  const isInFront = useIsInFront();
  // An empty iframe costs time and memory: it is added only with the first page.
  const hasPage = isLoading || hasLoaded || error !== undefined;
  useLayoutEffect(() => {
    if (hasPage && !page.element.isConnected) place.current!.append(page.element);
  }, [page, hasPage]);
  // Behind a native screen the cover always lies there: no outdated page flashes up when the screen goes.
  const hidesPage = isCovered || (isArriving && !error);
  return (
    <div class={css.frame}>
      {/* The app doesn't notice when a page takes the focus within its iframe, so it is made inert. */}
      <div ref={place} class={css.page} inert={!isInFront} />
      {hidesPage &&
        (hasLoaded || isCovered || !hasPage ? <div class={css.cover} /> : <FeedSkeleton cards={6} />)}
      {!isCovered && isLoading && (
        <div class={css.progress} role="progressbar" aria-label="正在加载" data-testid="web-progress" />
      )}
      {!isCovered && error && (
        <div class={css.error}>
          <OfflineNotice {...error} testId="web-offline" onRetry={() => page.reload()} />
        </div>
      )}
    </div>
  );
}
