import { type ComponentChildren, createContext } from 'preact';
import { useContext, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'preact/hooks';
import { lifecycle } from '../../platform/phone-events.ts';
import { useChangeUnderFinger } from '../touch/ignore-taps.ts';
import { pullStripsWithMouse } from '../touch/pull-strips.ts';
import { keepSlidersWhileScrolling } from '../touch/steady-sliders.ts';
import { followSwipeDown } from '../touch/swipe-down.ts';
import { isInForeground } from './in-foreground.ts';
import { keepAboveKeyboard } from './keyboard-room.tsx';
import {
  type BackHandler,
  type Layer,
  type LayerOptions,
  layers,
  type UnsavedQuestion,
} from './layer-stack.ts';
import css from './layers.module.css';
import { MessageHost } from './messages.tsx';
import { useOwnFocus } from './own-focus.ts';

const LayerContext = createContext<Layer | undefined>(undefined);

/** Back handlers of the screen under all layers; the shell asks them when no layer took the press. */
export const screenBackHandlers: BackHandler[] = [];

/** Gives each screen its own handlers, where several screens are kept and only one is shown. */
export const ScreenBackContext = createContext(screenBackHandlers);

interface ScreenAround {
  readonly isInFront: boolean;
  readonly titleId?: string;
  /** Each tells whether something would be lost with the screen. */
  readonly unsavedWork?: (() => boolean)[];
  /** Does what the phone's back does on this screen. */
  readonly back?: () => void;
}

/** The screen around a view. */
export const ScreenContext = createContext<ScreenAround>({ isInFront: true });

/**
 * Lets a view handle the phone's back before its page or sheet closes. The newest handler is asked first, a `last` one
 * last.
 */
export function useBack(handler: BackHandler, { last = false } = {}): void {
  const ofScreen = useContext(ScreenBackContext);
  const handlers = useContext(LayerContext)?.backHandlers ?? ofScreen;
  const latest = useRef(handler);
  latest.current = handler;
  // A layout effect, so that even a quick press of back finds the handler, and does not leave the screen.
  useLayoutEffect(() => {
    const mine = () => latest.current();
    if (last) handlers.unshift(mine);
    else handlers.push(mine);
    return () => void handlers.splice(handlers.indexOf(mine), 1);
  }, [handlers, last]);
}

/** Closes the page or sheet around the view. On a screen it does what the phone's back does. */
export function useLeave(): () => void {
  const layer = useContext(LayerContext);
  const { back } = useContext(ScreenContext);
  return layer?.dismiss ?? back ?? (() => {});
}

/** Each tells whether something would be lost with the app. */
const unsavedWorkAnywhere = new Set<() => boolean>();
export const hasUnsavedWork = (): boolean => [...unsavedWorkAnywhere].some((hasSome) => hasSome());

/** While `hasSome` gives true, the view's screen is kept as it is when the user leaves it and comes back. */
export function useUnsavedWork(hasSome: () => boolean): void {
  const { unsavedWork } = useContext(ScreenContext);
  useEffect(() => {
    unsavedWorkAnywhere.add(hasSome);
    unsavedWork?.push(hasSome);
    return () => {
      unsavedWorkAnywhere.delete(hasSome);
      unsavedWork?.splice(unsavedWork.indexOf(hasSome), 1);
    };
  }, [unsavedWork, hasSome]);
}

/** Before something else closes the page or sheet around the view, it asks `question`. */
export function useUnsavedQuestion(question: UnsavedQuestion): void {
  const questions = useContext(LayerContext)?.unsavedQuestions;
  const latest = useRef(question);
  latest.current = question;
  useLayoutEffect(() => {
    const mine = () => latest.current();
    questions?.push(mine);
    return () => void questions?.splice(questions.indexOf(mine), 1);
  }, [questions]);
}

/** The id for a title that names the page, sheet or dialog around it. */
export function useLayerTitleId(): string | undefined {
  const layer = useContext(LayerContext);
  return layer && titleId(layer);
}

/** The same for the heading of a page or screen. If that is drawn late, a new focus makes screen readers say it. */
export function usePageTitleId(): string | undefined {
  const ofLayer = useLayerTitleId();
  const id = useContext(ScreenContext).titleId ?? ofLayer;
  useLayoutEffect(() => {
    const focused = document.activeElement as HTMLElement | null;
    if (!id || focused?.getAttribute('aria-labelledby') !== id) return;
    focused.blur();
    focused.focus({ preventScroll: true });
  }, [id]);
  return id;
}

/** Calls back as soon as the page or sheet around the view closes, not only after its closing animation. */
export function useLayerClosed(listener: () => void): void {
  const closed = useContext(LayerContext)?.closed;
  const latest = useRef(listener);
  latest.current = listener;
  useLayoutEffect(() => {
    const tell = () => latest.current();
    closed?.addEventListener('abort', tell);
    return () => closed?.removeEventListener('abort', tell);
  }, [closed]);
}

/** Closes the pushed page around the view; `undefined` without one, or when a bar above the view has a back button. */
export function usePageClose(): (() => void) | undefined {
  const layer = useContext(LayerContext);
  const isOwnPage = useContext(ScreenContext).titleId === undefined;
  return layer?.kind === 'page' && isOwnPage ? layer.dismiss : undefined;
}

/** Whether a page was pushed over the view. */
function useIsCovered(): boolean {
  const mine = useContext(LayerContext)?.id ?? 0;
  return layers.layers.some(({ id, kind, leaving }) => kind === 'page' && !leaving && id > mine);
}

/** Whether the view's screen is the one in front, and no page lies over it. */
export function useIsInFront(): boolean {
  const { isInFront } = useContext(ScreenContext);
  return !useIsCovered() && isInFront;
}

/** The same, and the app is not hidden. Otherwise animations and regular requests should pause. */
export function useIsSeen(): boolean {
  const isInFront = useIsInFront();
  return isInForeground.value && isInFront;
}

/** `leftAt` is when the user had last left the view, by `performance.now()`. */
type ReturnListener = (leftAt: number) => void;

/**
 * Calls back when the user returns to the view: from a page over it, from another screen, or from outside the app.
 * Not while something covers the view: it is called when the user comes back from that.
 */
export function useReturn(listener: ReturnListener): void {
  useReturnTo(useIsInFront(), listener);
}

/** The same for the view's screen, whatever pages lie over it: coming back from one of them is no return. */
export function useScreenReturn(listener: ReturnListener): void {
  useReturnTo(useContext(ScreenContext).isInFront, listener);
}

/** Several returns within this time call back once: closing the file picker or the camera is a return too. */
const returnPauseMs = 5000;

function useReturnTo(isInFront: boolean, listener: ReturnListener): void {
  const latest = useRef(listener);
  latest.current = listener;
  const wasInFront = useRef(isInFront);
  const leftAt = useRef(Number.NEGATIVE_INFINITY);
  const toldAt = useRef(Number.NEGATIVE_INFINITY);
  useEffect(() => {
    const left = () => {
      leftAt.current = performance.now();
    };
    const isBack = isInFront && !wasInFront.current;
    if (!isInFront && wasInFront.current) left();
    wasInFront.current = isInFront;
    if (!isInFront) return;
    let timer: ReturnType<typeof setTimeout> | undefined;
    const tell = () => {
      toldAt.current = performance.now();
      latest.current(leftAt.current);
    };
    const returned = () => {
      clearTimeout(timer);
      const wait = toldAt.current + returnPauseMs - performance.now();
      if (wait > 0) timer = setTimeout(tell, wait);
      else tell();
    };
    if (isBack) returned();
    const stop = [lifecycle.onPaused(left), lifecycle.onResumed(returned)];
    return () => {
      for (const undo of stop) undo();
      clearTimeout(timer);
    };
  }, [isInFront]);
}

const titleId = (layer: Layer) => `layer-title-${layer.id}`;

/**
 * For a layer, or the screen below all: only what lies on top can be focused and read. What a page covers is
 * hidden anyway, and gets no `inert`: changing that makes the browser visit every element within.
 */
function attributesBelow({ id, leaving }: Pick<Layer, 'id' | 'leaving'>) {
  if (leaving) return { 'data-below': 'leaving' };
  const above = layers.layers.filter((layer) => layer.id > id && !layer.leaving);
  const isHidden = above.some(({ kind }) => kind === 'page');
  return {
    'data-below': above.length > 0 ? (isHidden ? 'page' : 'layer') : undefined,
    inert: above.length > 0 && above[0]!.kind !== 'page',
  };
}

/** Pushes a full page over everything; resolves to what it was closed with. */
export function pushPage<T = true>(
  render: (close: (result?: T) => void) => ComponentChildren,
  options?: LayerOptions,
): Promise<T | undefined> {
  return layers.open('page', render, options);
}

/**
 * Draws the stack over the screen below it, and the messages over all. Only the top layer takes part in
 * focus and reading. While the on-screen keyboard is open everything ends above it, and the frame carries
 * `data-keyboard` for bars that then step aside.
 */
export function LayerHost({ children }: { children: ComponentChildren }) {
  const frame = useRef<HTMLDivElement>(null);
  const screen = useRef<HTMLDivElement>(null);
  const topId = layers.top?.id;
  useEffect(() => keepAboveKeyboard(frame.current!), []);
  useEffect(closeWithEscape, []);
  useEffect(dropLeftCaret, []);
  useEffect(keepSlidersWhileScrolling, []);
  useEffect(pullStripsWithMouse, []);
  useEffect(() => {
    layers.endTyping = leaveField;
  }, []);
  useChangeUnderFinger(topId);
  useOwnFocus(screen, topId === undefined);
  return (
    <div ref={frame} class={css.frame}>
      <div ref={screen} class={css.screen} {...attributesBelow({ id: 0, leaving: false })} tabIndex={-1}>
        {children}
      </div>
      {layers.layers.map((layer) => (
        <LayerFrame key={layer.id} layer={layer} isTop={layer.id === topId} />
      ))}
      <MessageHost />
    </div>
  );
}

function LayerFrame({ layer, isTop }: { layer: Layer; isTop: boolean }) {
  const box = useRef<HTMLDivElement>(null);
  const isPage = layer.kind === 'page';
  useOwnFocus(box, isTop, true);
  useEffect(() => {
    if (layer.kind === 'sheet') return followSwipeDown(box.current!, () => layers.leave());
  }, [layer.kind]);
  // Always the same element, so that the page is not rendered again when layers above it change, or when it closes.
  const [opened] = useState(layer);
  const content = useMemo(
    () => (
      <LayerContext.Provider value={opened}>
        <LayerContent render={opened.content} />
      </LayerContext.Provider>
    ),
    [opened],
  );
  return (
    <div
      class={`${css.layer} ${css[layer.kind]} ${layer.atOnce ? css.atOnce : ''} ${layer.leaving ? css.leaving : ''}`}
      {...attributesBelow(layer)}
      data-testid={layer.testId}
    >
      {!isPage && (
        // biome-ignore lint/a11y: the tap beside is a shortcut; back and Escape do the same.
        <div
          class={css.beside}
          {...(layer.kind === 'menu' && { role: 'button', 'aria-label': '关闭菜单' })}
          data-testid="layer-beside"
          onClick={() => layers.leave()}
        />
      )}
      <div ref={box} class={css.content} tabIndex={-1} {...(layer.kind !== 'menu' && roleOf(layer))}>
        {content}
      </div>
    </div>
  );
}

const roleOf = (layer: Layer) => ({
  ...(layer.kind === 'page' ? { role: 'region' as const } : { role: 'dialog' as const, 'aria-modal': true }),
  ...(layer.label === undefined ? { 'aria-labelledby': titleId(layer) } : { 'aria-label': layer.label }),
});

function LayerContent({ render }: { render: () => ComponentChildren }) {
  return <>{render()}</>;
}

function leaveField(): void {
  const focused = document.activeElement;
  if (focused?.matches('input, textarea')) (focused as HTMLElement).blur();
}

/**
 * An input that loses the focus keeps the page's caret. Once the input is removed, the browser searches for another
 * place for the caret: through the whole page, at each frame, because the app's text can't be selected.
 */
function dropLeftCaret(): () => void {
  const onFocusOut = ({ target }: FocusEvent) => {
    // While another window is in front the field keeps the focus, and needs its caret afterwards.
    if (document.activeElement !== target) getSelection()?.removeAllRanges();
  };
  document.addEventListener('focusout', onFocusOut);
  return () => document.removeEventListener('focusout', onFocusOut);
}

function closeWithEscape(): () => void {
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || event.isComposing || event.defaultPrevented || !layers.top) return;
    // Else the browser turns the same key into a second press of back.
    event.preventDefault();
    layers.back();
  };
  document.addEventListener('keydown', onKeyDown);
  return () => document.removeEventListener('keydown', onKeyDown);
}
