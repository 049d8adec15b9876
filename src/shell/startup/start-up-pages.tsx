/*
 * Views for the time when the app can't show its real content yet: while it starts, when it can't
 * go on, and while the feed is awaited. They hold no state. Messages and the number of cards come
 * in as props, as does the retry when offline, whereas the storage notice restarts the app itself.
 */
import { restartApp } from '../../platform/restart-app.ts';
import { FilledButton } from '../../ui/inputs/buttons.tsx';
import { BrandSplash } from '../../ui/look/brand-splash.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { NoticePage, OfflineNotice } from '../../ui/pages/notice-page.tsx';
import css from './start-up-pages.module.css';

export function SplashPage() {
  return <BrandSplash />;
}

export function StartupErrorView({ message, onRetry }: { message: string; onRetry: () => void }) {
  return <OfflineNotice title="连不上 Tavlo" message={message} onRetry={onRetry} testId="startup-offline" />;
}

/** A permission that the user gives in the browser's settings takes effect only after a reload. */
export function StorageRefusedView({ message }: { message: string }) {
  return (
    <NoticePage
      art={<PathIcon commands={icons.lock} size={56} />}
      title="打不开 Tavlo"
      text={message}
      testId="startup-storage"
    >
      <FilledButton label="重新加载" testId="storage-retry" onTap={() => void restartApp()} />
    </NoticePage>
  );
}

/**
 * Height of each picture for a width of 1, so 1.32 is taller than wide.
 */
const ratios = [1.32, 1.0, 1.18, 1.45, 0.92, 1.26];

/** Grey cards in the places where the feed will be. */
export function FeedSkeleton({ cards }: { cards: number }) {
  const column = (first: number) => (
    <div class={css.column}>
      {Array.from({ length: cards }, (_, card) => {
        // The columns start at 0 and 1 and go on in steps of two, so they never share a ratio: the
        // first repeats 1.32, 1.18, 0.92, the second 1.0, 1.45, 1.26.
        const ratio = ratios[(first + 2 * card) % ratios.length] ?? 1;
        // Ratios recur after three cards, so the key also counts the rounds: cards 0 and 3 of the
        // first column are `0-1.32-0` and `0-1.32-1`.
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
