import type { ComponentChildren, RefObject, TargetedKeyboardEvent } from 'preact';
import { useEffect, useRef } from 'preact/hooks';
import { followDrawerSwipe } from '../touch/drawer-swipe.ts';
import { useChangeUnderFinger } from '../touch/ignore-taps.ts';
import { useBack } from './layers.tsx';
import { useBorrowedFocus } from './own-focus.ts';
import css from './side-drawer.module.css';

interface SideDrawerProps {
  readonly open: boolean;
  /** Called when a swipe from the edge opens the drawer, and when back, a tap beside or a swipe closes it. */
  readonly onChange: (open: boolean) => void;
  /** Called when a finger begins to pull the drawer in, and its content comes into view. */
  readonly onAppear?: () => void;
  readonly label: string;
  readonly children: ComponentChildren;
  /** Up to four fifths of the width, without round corners. */
  readonly wide?: boolean;
  /** A swipe from the edge does not open it: there is nothing to open now, or another view has that swipe. */
  readonly locked?: boolean;
  readonly testId?: string;
}

/**
 * A panel that slides in from the left edge of the positioned box around it, over what stands before it
 * there. The owner makes that inert while the drawer is open.
 */
export function SideDrawer(props: SideDrawerProps) {
  const { open, onChange, label, children, testId } = props;
  const host = useRef<HTMLDivElement>(null);
  const panel = useRef<HTMLDivElement>(null);
  const latest = useRef(props);
  latest.current = props;
  const closeWithEscape = useSidePanel(panel, open, () => onChange(false));
  useEffect(() => {
    if (props.locked) return;
    return followDrawerSwipe(
      host.current!.parentElement!,
      panel.current!,
      () => latest.current.open,
      (next) => latest.current.onChange(next),
      () => latest.current.onAppear?.(),
    );
  }, [props.locked]);
  // Only within the drawer's frame, so that a swipe there can still push the drawer back at once.
  useChangeUnderFinger(open, () => host.current!.parentElement!);
  return (
    <div ref={host} class={`${css.drawer} ${open ? css.open : ''}`} inert={!open}>
      {/* biome-ignore lint/a11y: the tap beside is a shortcut; back and Escape do the same. */}
      <div class={css.scrim} data-testid={testId && `${testId}-scrim`} onClick={() => onChange(false)} />
      <div
        ref={panel}
        class={`${css.panel} ${props.wide ? css.wide : ''}`}
        role="dialog"
        aria-modal={true}
        aria-label={label}
        tabIndex={-1}
        data-testid={testId}
        onKeyDown={closeWithEscape}
      >
        {children}
      </div>
    </div>
  );
}

/**
 * What a panel from the side does beside sliding: back closes it, and while it is open the focus is in it.
 * Gives the panel's handler for Escape.
 */
export function useSidePanel(
  panel: RefObject<HTMLElement | null>,
  open: boolean,
  close: () => void,
): (event: TargetedKeyboardEvent<HTMLElement>) => void {
  useBack(() => {
    if (open) close();
    return open;
  });
  useBorrowedFocus(() => panel.current, open);
  return (event) => {
    if (event.key !== 'Escape' || event.isComposing) return;
    event.preventDefault();
    close();
  };
}
