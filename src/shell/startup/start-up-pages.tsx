import { appVersion } from '../../net/app-version.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { BrandSplash } from '../../ui/look/brand-splash.tsx';
import { AppWordmark } from '../../ui/look/wordmark.tsx';
import { NoticePage, OfflineNotice } from '../../ui/pages/notice-page.tsx';
import css from './start-up-pages.module.css';

export function SplashPage() {
  return <BrandSplash />;
}

export function StartupErrorView({ message, onRetry }: { message: string; onRetry: () => void }) {
  return <OfflineNotice title="连不上 Tavlo" message={message} onRetry={onRetry} testId="startup-offline" />;
}

interface UnsupportedVersionProps {
  readonly latestVersion: string;
  readonly downloadUrl: string;
  readonly webDomain: string;
  readonly onDownload: () => void;
  readonly onCheckAgain: () => void;
}

/** This version of the app no longer works with the service. */
export function UnsupportedVersionPage(props: UnsupportedVersionProps) {
  const hasDownload = props.downloadUrl.trim() !== '';
  const latest = props.latestVersion ? `最新版本 ${props.latestVersion}` : '最新版本';
  return (
    <NoticePage
      art={<AppWordmark height={44} />}
      title="请更新 Tavlo App"
      text={`当前版本 ${appVersion} 已不再支持，请更新到${latest}后继续使用。`}
      note={hasDownload ? undefined : `下载地址暂未提供，请稍后点“重新检查”，或到 ${props.webDomain} 下载。`}
      testId="update-required"
    >
      {hasDownload && <FilledButton label="下载新版本" testId="update-download" onTap={props.onDownload} />}
      <OutlinedButton label="重新检查" testId="update-retry" onTap={props.onCheckAgain} />
    </NoticePage>
  );
}

const ratios = [1.32, 1.0, 1.18, 1.45, 0.92, 1.26];

/** Grey cards in the places where the feed will be. */
export function FeedSkeleton({ cards }: { cards: number }) {
  const column = (first: number) => (
    <div class={css.column}>
      {Array.from({ length: cards }, (_, card) => {
        const ratio = ratios[(first + 2 * card) % ratios.length] ?? 1;
        return (
          <div key={`${first}-${ratio}-${Math.floor(card / 3)}`} class={css.card}>
            <div class={css.picture} style={{ aspectRatio: `1 / ${ratio}` }} />
            <div class={css.line} />
            <div class={css.shortLine} />
          </div>
        );
      })}
    </div>
  );
  return (
    <div class={css.skeleton} data-testid="feed-skeleton" aria-hidden="true">
      {column(0)}
      {column(1)}
    </div>
  );
}
