import type { ComponentChildren } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { appVersion } from '../../net/app-version.ts';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { BrandSplash } from '../../ui/brand-splash.tsx';
import { FilledButton, OutlinedButton } from '../../ui/buttons.tsx';
import { PathIcon } from '../../ui/icons.tsx';
import { AppWordmark } from '../../ui/wordmark.tsx';
import css from './start-up-pages.module.css';

export function SplashPage() {
  return <BrandSplash />;
}

const noWifi = [
  'p:M3 9.5a14 14 0 0 1 4.6-2.8M11 5.6A14 14 0 0 1 21 9.5M6 13a9.5 9.5 0 0 1 3.6-2.1M14.5 11A9.5 9.5 0 0 1 18 13M9 16.4a5 5 0 0 1 6 0',
  'c:12,19.6,0.6',
  'p:M4 4l16 16',
];

interface OfflineNoticeProps {
  readonly title: string;
  readonly message: string;
  readonly onRetry: () => void;
  readonly testId?: string;
}

/** Something did not open: what, why, and the way on. It goes on by itself once there is a network again. */
export function OfflineNotice({ title, message, onRetry, testId }: OfflineNoticeProps) {
  const retry = useRef(onRetry);
  retry.current = onRetry;
  useEffect(() => onNetworkBack(() => retry.current()), []);
  return (
    <FullPage
      testId={testId}
      bottom={<FilledButton label="重新加载" testId="offline-retry" onTap={onRetry} />}
    >
      <PathIcon commands={noWifi} size={56} />
      <h1 class={css.title}>{title}</h1>
      <p class={css.text}>{message}</p>
    </FullPage>
  );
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
  const buttons = (
    <>
      {hasDownload && <FilledButton label="下载新版本" testId="update-download" onTap={props.onDownload} />}
      <OutlinedButton label="重新检查" testId="update-retry" onTap={props.onCheckAgain} />
    </>
  );
  return (
    <FullPage testId="update-required" bottom={buttons}>
      <AppWordmark height={44} />
      <h1 class={css.title}>请更新 Tavlo App</h1>
      <p class={css.text}>
        当前版本 {appVersion} 已不再支持，请更新到{latest}后继续使用。
      </p>
      {!hasDownload && (
        <p class={css.note}>下载地址暂未提供，请稍后点“重新检查”，或到 {props.webDomain} 下载。</p>
      )}
    </FullPage>
  );
}

function FullPage(props: { children: ComponentChildren; bottom: ComponentChildren; testId?: string }) {
  return (
    <main class={css.page} data-testid={props.testId}>
      <div class={css.content}>{props.children}</div>
      <div class={css.bottom}>{props.bottom}</div>
    </main>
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
