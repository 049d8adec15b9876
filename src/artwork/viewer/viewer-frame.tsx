import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { colourStatusBar } from '../../platform/status-bar.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { usePageTitleId } from '../../ui/layers/layers.tsx';
import { night } from '../../ui/look/colours.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import css from './viewer-frame.module.css';

interface ViewerGroundProps {
  readonly colour?: string;
  readonly onKey: (key: string) => void;
  readonly children: ComponentChildren;
}

/** A dark page for pictures. */
export function ViewerGround({ colour = night, onKey, children }: ViewerGroundProps) {
  const page = useRef<HTMLDivElement>(null);
  useEffect(() => colourStatusBar(colour), [colour]);
  // So that the arrow keys work at once, before a button has the focus.
  useLayoutEffect(() => page.current!.focus({ preventScroll: true }), []);
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys are for those who can't swipe and zoom.
    <div
      ref={page}
      class={css.page}
      style={{ background: colour }}
      tabIndex={-1}
      data-testid="viewer-page"
      onKeyDown={(event) => event.ctrlKey || onKey(event.key)}
    >
      {children}
    </div>
  );
}

interface ViewerFrameProps extends Omit<ViewerGroundProps, 'colour'> {
  /** Stands in the top row; without it only screen readers hear a general title. */
  readonly title?: string;
  /** Further buttons in the top row. */
  readonly actions?: ComponentChildren;
  readonly onClose: () => void;
}

/** A dark page with a row of buttons over the picture. */
export function ViewerFrame({ title, actions, onClose, onKey, children }: ViewerFrameProps) {
  return (
    <ViewerGround onKey={onKey}>
      {children}
      <div class={css.top}>
        <h1 class={title ? css.title : 'for-readers'} id={usePageTitleId()}>
          <span>{title ?? '大图'}</span>
        </h1>
        {actions}
        <Pressable class={`${css.pill} ${css.round}`} label="关闭" testId="viewer-close" onTap={onClose}>
          <PathIcon commands={icons.close} size={16} />
        </Pressable>
      </div>
    </ViewerGround>
  );
}

interface ViewerPillProps {
  readonly label: string;
  readonly busy?: boolean;
  readonly testId?: string;
  readonly onTap: () => void;
}

export function ViewerPillButton({ label, ...press }: ViewerPillProps) {
  return (
    <Pressable {...press} class={css.pill!}>
      {label}
    </Pressable>
  );
}
