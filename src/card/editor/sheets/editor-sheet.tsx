import type { ComponentChildren, RefObject } from 'preact';
import { useEffect, useRef, useState } from 'preact/hooks';
import { type LayerOptions, layers } from '../../../ui/layers/layer-stack.ts';
import { AxisDragListener, AxisDragTracker } from '../../../ui/touch/drag-tracking.tsx';
import css from './editor-sheet.module.css';

/** Opens a sheet of the card's editor; resolves to what it was closed with, to nothing when it was dismissed. */
export function showAppBottomSheet<T = true>(
  render: (close: (result?: T) => void) => ComponentChildren,
  options?: LayerOptions,
): Promise<T | undefined> {
  return layers.open<T>('sheet', (close) => <EditorSheetFrame>{render(close)}</EditorSheetFrame>, options);
}

/** The slowest fling, in pixels a second. */
const fling = 150;

/** In rem. On a lower screen the sheet's title and buttons would leave its list too little room. */
const leastHeight = 34;

/** The screen becomes low when the phone is turned, text is enlarged, or the keyboard opens. */
function followLowScreen(frame: HTMLElement): () => void {
  const observer = new ResizeObserver(([screen]) => {
    const line = Number.parseFloat(getComputedStyle(document.documentElement).fontSize);
    setLow(frame, screen!.contentRect.height < leastHeight * line);
  });
  observer.observe(document.body);
  return () => observer.disconnect();
}

/** On a low screen the whole sheet scrolls, otherwise its list alone. The scroll position is carried over. */
function setLow(frame: HTMLElement, isLow: boolean): void {
  if (frame.hasAttribute('data-low') === isLow) return;
  const sheet = frame.querySelector(`.${css.content}`)!;
  const list = frame.querySelector(`.${css.scroller}:not(.${css.filling})`);
  const listTop = () => (list ? list.getBoundingClientRect().top - sheet.getBoundingClientRect().top : 0);
  const passed = isLow ? (list?.scrollTop ?? 0) : -listTop();
  frame.toggleAttribute('data-low', isLow);
  if (!isLow) list?.scrollTo(0, passed);
  else if (passed > 0) sheet.scrollBy(0, listTop() + passed);
  // There is less room than before: keep the focused field in sight.
  if (isLow && frame.contains(document.activeElement)) {
    document.activeElement!.scrollIntoView({ block: 'nearest' });
  }
}

/**
 * A sheet that can be made taller by its grab bar. What it holds stands in a column: a `SheetScroller` in it
 * takes the height that the rest leaves; without one everything scrolls together.
 */
export function EditorSheetFrame({ children }: { children: ComponentChildren }) {
  const [isExpanded, setExpanded] = useState(false);
  const frame = useRef<HTMLDivElement>(null);
  const [tracker] = useState(() => new AxisDragTracker('vertical'));
  useEffect(() => followLowScreen(frame.current!), []);
  const onDragEnd = (velocity: number) => {
    if (velocity < -fling) setExpanded(true);
    else if (velocity > fling && isExpanded) setExpanded(false);
    else if (velocity > fling) layers.leave();
  };
  const follow = (way: number) => {
    frame.current!.style.translate = way > 0 ? `0 ${way}px` : '';
  };
  return (
    <div ref={frame} class={`${css.frame} ${isExpanded ? css.expanded : ''}`} data-testid="editor-sheet">
      <AxisDragListener
        class={css.grab}
        tracker={tracker}
        onUpdate={follow}
        onEnd={(velocity = 0) => {
          follow(0);
          onDragEnd(velocity * 1000);
        }}
      >
        <button
          type="button"
          class={css.grabButton}
          aria-label="放大面板"
          aria-pressed={isExpanded}
          data-testid="editor-sheet-grab"
          onClick={() => !tracker.justEnded && setExpanded(!isExpanded)}
        />
      </AxisDragListener>
      <div class={css.content}>{children}</div>
    </div>
  );
}

interface SheetScrollerProps {
  readonly children: ComponentChildren;
  /** Keeps the sheet at its full height, so that it doesn't jump while a search shortens the list. */
  readonly fills?: boolean;
  readonly scrollerRef?: RefObject<HTMLDivElement | null>;
  readonly testId?: string;
}

/** Scrolls, while what stands above and below it in the sheet stays. On a low screen all scrolls together. */
export function SheetScroller({ children, fills, scrollerRef, testId }: SheetScrollerProps) {
  return (
    <div
      ref={scrollerRef as RefObject<HTMLDivElement>}
      class={`${css.scroller} ${fills ? css.filling : ''}`}
      data-testid={testId}
    >
      {children}
    </div>
  );
}
