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
  /** Nothing where the page tries again by itself, and for what is gone. */
  readonly onRetry: ((isTapped?: boolean) => void) | undefined;
  readonly retryTestId?: string;
}

/** Whoever has a message says what leads on from it. */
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

/** Tries again by itself once there is a network, or the user comes back from what the failure led to. */
export function useRetries(box: RefObject<HTMLElement | null>, onRetry: (() => void) | undefined): void {
  const latest = useRef(onRetry);
  latest.current = onRetry;
  const hasNetworkCome = useRef(false);
  // A screen that lies behind something else must not raise its questions there.
  const retry = () => {
    if (liesBelow(box.current!)) return;
    hasNetworkCome.current = false;
    latest.current?.();
  };
  // As soon as the failure is seen: the network may be back before the next frame.
  useLayoutEffect(() => {
    const stop = onNetworkBack(() => {
      hasNetworkCome.current = true;
      retry();
    });
    // What failed just now was asked too early, or before the network came.
    const timer = isNetworkNew() ? setTimeout(retry, secondTryMs) : undefined;
    return () => {
      stop();
      clearTimeout(timer);
    };
  }, []);
  useReturn(retry);
  const topId = layers.top?.id;
  // Coming back from a sheet or a dialog is no return.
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
  /** Nothing for what is gone. */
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
