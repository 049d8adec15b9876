import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { FilledButton } from '../inputs/buttons.tsx';
import { PathIcon } from '../look/icons.tsx';
import css from './notice-page.module.css';

interface NoticePageProps {
  readonly art: ComponentChildren;
  readonly title: string;
  readonly text: string;
  readonly note?: string;
  /** More to read, below the text. */
  readonly details?: ComponentChildren;
  /** The buttons at the foot. */
  readonly children: ComponentChildren;
  readonly testId?: string;
}

/** Fills its place with the reason why nothing else is there, and the ways on. */
export function NoticePage({ art, title, text, note, details, children, testId }: NoticePageProps) {
  return (
    <div class={css.page} data-testid={testId}>
      <div class={css.content}>
        {art}
        <h1 class={css.title}>{title}</h1>
        <p class={css.text}>{text}</p>
        {note && <p class={css.note}>{note}</p>}
        {details && <div class={css.details}>{details}</div>}
      </div>
      <div class={css.bottom}>{children}</div>
    </div>
  );
}

const noWifi = [
  'p:M3 9.5a14 14 0 0 1 4.6-2.8M11 5.6A14 14 0 0 1 21 9.5M6 13a9.5 9.5 0 0 1 3.6-2.1M14.5 11A9.5 9.5 0 0 1 18 13M9 16.4a5 5 0 0 1 6 0',
  'c:12,19.6,0.6',
  'p:M4 4l16 16',
];

interface OfflineNoticeProps {
  readonly title: string;
  readonly message: string;
  readonly onRetry: (isTapped?: boolean) => void;
  readonly testId?: string;
}

/** Something did not open: what, why, and the way on. It goes on by itself once there is a network again. */
export function OfflineNotice({ title, message, onRetry, testId }: OfflineNoticeProps) {
  const retry = useRef(onRetry);
  retry.current = onRetry;
  useLayoutEffect(() => onNetworkBack(() => retry.current()), []);
  return (
    <NoticePage art={<PathIcon commands={noWifi} size={56} />} title={title} text={message} testId={testId}>
      <FilledButton label="重新加载" testId="offline-retry" onTap={() => onRetry(true)} />
    </NoticePage>
  );
}
