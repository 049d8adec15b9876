import type { ComponentChildren, RefObject } from 'preact';
import { useEffect, useState } from 'preact/hooks';
import { asksForLessMotion } from '../../platform/phone-events.ts';
import { icons, PathIcon } from '../look/icons.tsx';
import css from './back-to-top.module.css';

interface BackToTopProps {
  readonly children: ComponentChildren;
  /** The element inside that scrolls: hand the same ref to its `scrollerRef`. */
  readonly scroller: RefObject<HTMLElement | null>;
  /** The height of what covers the lower edge; without it the room for the phone's own bar. */
  readonly bottomInset?: number;
}

const backToTopFrom = 320;

/** Lays a button over a long list that leads back to its top. */
export function BackToTopOverlay({ children, scroller, bottomInset }: BackToTopProps) {
  const [visible, setVisible] = useState(false);
  const [element, setElement] = useState<HTMLElement | null>(null);
  // After any render, another element may be the one that scrolls.
  useEffect(() => setElement(scroller.current));
  useEffect(() => {
    const check = () => setVisible(!!element && element.scrollTop > backToTopFrom);
    check();
    element?.addEventListener('scroll', check, { passive: true });
    return () => element?.removeEventListener('scroll', check);
  }, [element]);
  const style = bottomInset === undefined ? undefined : { '--inset-bottom': `${bottomInset}px` };
  return (
    <div class={css.overlaid}>
      {children}
      <div
        class={`${css.toTop} ${visible ? css.visible : ''}`}
        style={style}
        data-testid="back-to-top"
        inert={!visible}
      >
        <button
          type="button"
          class={css.button}
          aria-label="回到顶部"
          data-testid="back-to-top-button"
          onClick={() => element && scrollToTop(element)}
        >
          <PathIcon commands={icons.arrowUp} strokeWidth={2} />
        </button>
      </div>
    </div>
  );
}

const running = new WeakMap<HTMLElement, Animation>();

/** The browser's own smooth scrolling has no fixed duration; a touch or the wheel ends this one. */
function scrollToTop(element: HTMLElement): void {
  if (asksForLessMotion()) element.scrollTop = 0;
  running.get(element)?.cancel();
  const from = element.scrollTop;
  const effect = new KeyframeEffect(null, null, { duration: 450, easing: 'cubic-bezier(0.42, 0, 0.58, 1)' });
  const animation = new Animation(effect);
  running.set(element, animation);
  const step = () => {
    if (animation.playState === 'idle') return;
    element.scrollTop = from * (1 - (effect.getComputedTiming().progress ?? 1));
    if (animation.playState !== 'finished') requestAnimationFrame(step);
  };
  const stop = () => animation.cancel();
  element.addEventListener('touchstart', stop, { once: true, passive: true });
  element.addEventListener('wheel', stop, { once: true, passive: true });
  animation.play();
  requestAnimationFrame(step);
}
