/*
 * Shows one photo alert in full, with its picture, place, dates and texts, and buttons to the
 * calendar and the subscriptions. `AlertDetailState` does the loading, starting from the alert
 * that a list may have passed along; the page turns its signals into one of three views: the
 * alert, a waiting view, or a message with ways out. Closing is left to the caller through
 * `onClose`.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import { LoadErrorView, useRetries } from '../../ui/pages/load-failures.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { AlertDetailState } from './alert-detail-state.ts';
import css from './alert-pages.module.css';
import { PhotoAlertBadges, PhotoNewsButton, PhotoNewsEmptyBox, PhotoNewsPage } from './news-parts.tsx';
import { joinPlaces } from './news-texts.ts';
import type { PhotoAlert } from './photo-alert.ts';
import { openSubscriptionEditor } from './subscription-editor-page.tsx';

interface AlertDetailProps {
  readonly id: number;
  /** The alert as a list has loaded it. */
  readonly known?: PhotoAlert;
  readonly onClose: () => void;
}

export function AlertDetailPage({ id, known, onClose }: AlertDetailProps) {
  const app = useAppScope();
  const state = useLoadedState(() => new AlertDetailState(app, id, known));
  const alert = state.alert.value;
  const problem = state.loadError.value;
  // The three conditions exclude each other, and the alert goes first: once there is one, a load
  // error doesn't replace it. Without an alert, an empty `problem` means still waiting.
  return (
    <PhotoNewsPage testId="photo-alert-detail" onClose={onClose}>
      {alert && <Alert alert={alert} notice={state.notice.value} />}
      {!alert && !problem && <LoadErrorView />}
      {!alert && problem && <Missing text={problem} onRetry={state.retry.value} onClose={onClose} />}
    </PhotoNewsPage>
  );
}

interface MissingProps {
  readonly text: string;
  /**
   * Undefined when the state offers no second try; the retry button is then left out.
   */
  readonly onRetry: (() => void) | undefined;
  readonly onClose: () => void;
}

/**
 * Stands in for an alert that could not be loaded, with its message, a retry where there is one,
 * and a way back to the other news.
 */
function Missing({ text, onRetry, onClose }: MissingProps) {
  const box = useRef<HTMLDivElement>(null);
  // Called even without `onRetry`, since hooks must run in the same order at each drawing; the
  // hook has to accept undefined.
  useRetries(box, onRetry);
  // With a retry button above it, the second button is outlined and so takes second place; alone,
  // it is filled.
  return (
    <div ref={box}>
      <PhotoNewsEmptyBox text={text}>
        {onRetry && <PhotoNewsButton label="重试" onTap={onRetry} />}
        <PhotoNewsButton label="看其他资讯" outlined={onRetry !== undefined} onTap={onClose} />
      </PhotoNewsEmptyBox>
    </div>
  );
}

/**
 * Lays out a loaded alert. Picture, body, source and notice take no room when their values are
 * empty, while the three dates keep their rows.
 */
function Alert({ alert, notice }: { alert: PhotoAlert; notice: string }) {
  const app = useAppScope();
  // Taken into a constant because TypeScript keeps the check for a missing path inside the `onTap`
  // callback for a constant, but not for a property of `alert`. Without a path the calendar button
  // gets no `onTap`.
  const { calendarPath } = alert;
  // The peak alone has a fallback, and `||` gives the dash for an empty text as well as for a
  // missing one.
  const dates = [
    ['预计开始', alert.startsOn],
    ['盛期', alert.peakOn || '—'],
    ['预计结束', alert.endsOn],
  ] as const;
  return (
    <CardBox>
      <div class={css.detail}>
        {alert.imageUrl && (
          <div class={css.picture}>
            <MediaImageView link={alert.imageUrl} width="100%" height="100%" />
          </div>
        )}
        <PhotoAlertBadges alert={alert} />
        <h2 class={css.title}>{alert.title}</h2>
        <p class={css.place}>
          <PathIcon commands={icons.pin} size={18} />
          {joinPlaces(alert.province, alert.cityName, alert.placeName)}
        </p>
        <dl class={css.dates}>
          {dates.map(([label, day]) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd>{day}</dd>
            </div>
          ))}
        </dl>
        {alert.body && <p class={css.body}>{alert.body}</p>}
        {alert.sourceNote && <p class={css.source}>来源：{alert.sourceNote}</p>}
        <div class={css.buttons}>
          <PhotoNewsButton
            label="去摄影日历看当天"
            testId="pa-calendar"
            onTap={calendarPath ? () => app.openRoute(calendarPath) : undefined}
          />
          <PhotoNewsButton label="订阅管理" outlined onTap={openSubscriptionEditor} />
        </div>
        {notice && <NoticeBanner message={notice} />}
      </div>
    </CardBox>
  );
}
