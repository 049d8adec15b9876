import { signal } from '@preact/signals';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import type { Clipboard } from '../../platform/dependencies.ts';
import { ignoreTaps } from '../touch/ignore-taps.ts';
import css from './messages.module.css';

interface SnackOptions {
  readonly ms?: number;
  readonly testId?: string;
  /** A button in the message, such as for undoing a deletion. It also closes the message. */
  readonly action?: { readonly label: string; readonly testId: string; readonly onTap: () => void };
  /** Shown below the message, to be selected. The message then stays until the user closes it. */
  readonly textToCopy?: string;
}

interface Message extends SnackOptions {
  readonly id: number;
  readonly text: string;
}

const snackMs = 4000;
const snack = signal<Message | undefined>(undefined);
const banners = signal<readonly { readonly title: string; readonly text: string }[]>([]);
let snackTimer: ReturnType<typeof setTimeout> | undefined;
let lastId = 0;
const closing = { label: '关闭', testId: 'close-message', onTap: () => {} };

/** One line at the bottom of the screen, over whatever is open, for four seconds; replaces the former. */
export function showSnackMessage(text: string, options: SnackOptions = {}): void {
  if (text.trim() === '') return;
  clearTimeout(snackTimer);
  snack.value = { ...options, id: ++lastId, text };
  if (!options.textToCopy) snackTimer = setTimeout(hideSnackMessage, options.ms ?? snackMs);
}

function hideSnackMessage(): void {
  snack.value = undefined;
}

/**
 * Copies a text and says so, or shows it to be copied by hand. No message comes when a promised text turns out empty,
 * because whoever fetched it has shown the error, nor after `closed`, the signal of the screen, has aborted. True when
 * the text was copied.
 */
export async function copyTextWithSnack(
  clipboard: Pick<Clipboard, 'writeText'>,
  text: string | Promise<string>,
  message = '已复制',
  closed?: AbortSignal,
): Promise<boolean> {
  const copied = await clipboard.writeText(text).catch(() => false);
  const words = await text;
  if (!words || closed?.aborted) return copied;
  if (copied) showSnackMessage(message);
  else showSnackMessage('复制失败，请长按文字手动复制', { textToCopy: words, action: closing });
  return copied;
}

/** Says what a permission is for while the system asks for it; goes when the action ends, however it does. */
export async function withPermissionBanner<T>(
  title: string,
  text: string,
  action: () => Promise<T>,
): Promise<T> {
  const banner = { title, text };
  banners.value = [...banners.value, banner];
  try {
    return await action();
  } finally {
    banners.value = banners.value.filter((other) => other !== banner);
  }
}

/** Draws what lies above every page, sheet and dialog. LayerHost holds the only one. */
export function MessageHost() {
  const message = snack.value;
  const banner = banners.value.at(-1);
  return (
    <>
      <div class={css.banner} role="status">
        {banner && <PermissionBanner {...banner} />}
      </div>
      {/* The region stays, so that a screen reader notices each new text in it. */}
      <div class={css.snack} role="status">
        {message && (
          <p key={message.id} class={css.snackText} data-testid={message.testId ?? 'snack-message'}>
            {message.textToCopy ? <TextToCopy {...message} /> : message.text}
            {message.action && <SnackAction {...message.action} />}
          </p>
        )}
      </div>
    </>
  );
}

const TextToCopy = ({ text, textToCopy }: Message) => (
  <span>
    {text}
    <span class={css.textToCopy}>{textToCopy}</span>
  </span>
);

function SnackAction({ label, testId, onTap }: NonNullable<SnackOptions['action']>) {
  const answer = () => {
    hideSnackMessage();
    ignoreTaps();
    onTap();
  };
  const button = useRef<HTMLButtonElement>(null);
  useLayoutEffect(() => void ignoreTaps(button.current!), []);
  return (
    <button ref={button} type="button" class={css.snackAction} data-testid={testId} onClick={answer}>
      {label}
    </button>
  );
}

export function PermissionBanner({ title, text }: { title: string; text: string }) {
  return (
    <div class={css.permission} data-testid="permission-banner">
      <p class={css.permissionTitle}>{title}</p>
      <p class={css.permissionText}>{text}</p>
    </div>
  );
}

/** A hint beside a round amber mark, without a background or margin of its own. */
export function NoticeBanner({ message, testId }: { message: string; testId?: string }) {
  return (
    <div class={css.notice} data-testid={testId}>
      <span class={css.noticeMark} aria-hidden="true">
        !
      </span>
      <p class={css.noticeText}>{message}</p>
    </div>
  );
}

interface InlineMessageBoxProps {
  /** Nothing is drawn without a text. */
  readonly message: string | undefined;
  /** A notice rather than an error. */
  readonly neutral?: boolean;
  readonly testId?: string;
}

/** The outcome of an action, inside the screen that ran it. */
export function InlineMessageBox({ message, neutral, testId }: InlineMessageBoxProps) {
  if (!message) return null;
  if (neutral) return <NoticeBanner message={message} testId={testId} />;
  return (
    <p class={css.error} role="alert" data-testid={testId}>
      {message}
    </p>
  );
}

interface ErrorSlotProps {
  readonly message: string;
  /** The action runs again. */
  readonly busy: boolean;
  readonly testId?: string;
}

/**
 * Where a form says what went wrong. It comes into view, for the button that was pressed may stand far
 * below; and its place stays while the next attempt runs, so that the form doesn't jump up and down.
 */
export function ErrorSlot({ message, busy, testId }: ErrorSlotProps) {
  const slot = useRef<HTMLDivElement>(null);
  const last = useRef('');
  if (message || !busy) last.current = message;
  useEffect(() => {
    if (!message) return;
    slot.current!.scrollIntoView({ block: 'nearest' });
    ignoreTaps();
  }, [message]);
  return (
    <div ref={slot} class={css.slot}>
      {message ? (
        <InlineMessageBox message={message} testId={testId} />
      ) : (
        last.current && (
          <div class={css.heldPlace}>
            <InlineMessageBox message={last.current} />
          </div>
        )
      )}
    </div>
  );
}
