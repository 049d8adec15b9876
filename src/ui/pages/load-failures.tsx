import type { ComponentChildren, RefObject } from 'preact';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { isNetworkNew, onNetworkBack } from '../../platform/phone-events.ts';
import { ActionPillButton } from '../inputs/buttons.tsx';
import { layers } from '../layers/layer-stack.ts';
import { useReturn } from '../layers/layers.tsx';
import { liesBelow } from '../layers/lies-below.ts';
import { InlineMessageBox } from '../layers/messages.tsx';
import { Spinner } from '../look/spinner.tsx';
import { InfoCard } from './cards.tsx';
import css from './load-failures.module.css';

interface LoadFailure {
  readonly message: string | undefined;
  /** `undefined` hides the "重试" button: the page retries by itself, or the record was deleted. */
  readonly onRetry: ((isTapped?: boolean) => void) | undefined;
  readonly retryTestId?: string;
}

/** With a message, `onRetry` has to be given too, even if it is `undefined`. */
type LoadErrorViewProps = LoadFailure | { readonly message?: undefined; readonly onRetry?: undefined };

/** In place of content: a spinner until there is a message, then the message and "重试". */
export function LoadErrorView({ message, ...retry }: LoadErrorViewProps) {
  if (message) return <LoadFailed onRetry={undefined} {...retry} message={message} />;
  return (
    <div class={css.loading}>
      <Spinner label="正在加载" late />
    </div>
  );
}

const secondTryMs = 2000;

/** Retries by itself when the network is back, or the user, as from the sign-in page that the failure led to. */
export function useRetries(box: RefObject<HTMLElement | null>, onRetry: (() => void) | undefined): void {
  const latest = useRef(onRetry);
  latest.current = onRetry;
  const hasNetworkCome = useRef(false);
  // Not on a covered screen: another failure could open a dialog over what covers it.
  const retry = () => {
    if (liesBelow(box.current!)) return;
    hasNetworkCome.current = false;
    latest.current?.();
  };
  // A layout effect, because the network may be back before the next frame.
  useLayoutEffect(() => {
    const stop = onNetworkBack(() => {
      hasNetworkCome.current = true;
      retry();
    });
    // The network has just come back: the failed request was sent before that, or too soon after it.
    const timer = isNetworkNew() ? setTimeout(retry, secondTryMs) : undefined;
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, []);
  useReturn(retry);
  const topId = layers.top?.id;
  // When the network came back below a sheet or dialog, the retry follows once that has closed.
  useEffect(() => {
    if (hasNetworkCome.current) retry();
  }, [topId]);
}

function LoadFailed({ message, onRetry, retryTestId }: LoadFailure & { message: string }) {
  const box = useRef<HTMLDivElement>(null);
  useRetries(box, onRetry);
  return (
    <div ref={box} class={css.failed}>
      <InlineMessageBox message={message} />
      {onRetry && <ActionPillButton label="重试" compact testId={retryTestId} onTap={() => onRetry(true)} />}
    </div>
  );
}

interface ListFailedProps {
  readonly title?: string;
  readonly message: string;
  /** `undefined` hides the "重试" button: the record was deleted. */
  readonly onRetry: (() => void) | undefined;
}

/** The same in place of a whole list. */
export function ListFailed({ title = '加载失败', message, onRetry }: ListFailedProps) {
  const box = useRef<HTMLDivElement>(null);
  useRetries(box, onRetry);
  return (
    <div ref={box}>
      <InfoCard title={title} body={message} actionLabel="重试" onAction={onRetry} />
    </div>
  );
}

interface LoadState {
  readonly isEmpty: boolean;
  /** Shown for a list that was loaded and holds nothing. */
  readonly emptyView: ComponentChildren;
  readonly errorText: string | undefined;
  readonly content: ComponentChildren;
  readonly loading: boolean;
  readonly onRetry: (() => void) | undefined;
}

/** What a list screen shows in its list's place. Items once shown stay, whatever a later load does. */
export function buildLoadStateBody(state: LoadState): ComponentChildren {
  if (!state.isEmpty) return state.content;
  if (state.loading) return <LoadErrorView />;
  if (!state.errorText) return state.emptyView;
  return <ListFailed message={state.errorText} onRetry={state.onRetry} />;
}
