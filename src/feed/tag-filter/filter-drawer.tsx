import type { ComponentChildren } from 'preact';
import { useRef } from 'preact/hooks';
import { useSidePanel } from '../../ui/layers/side-drawer.tsx';
import { useChangeUnderFinger } from '../../ui/touch/ignore-taps.ts';
import css from './filter-drawer.module.css';
import type { FilterDrawerState } from './filter-drawer-state.ts';

const share = 0.86;
const mostPixels = 400;
/** The panel's width in a box of that width, in pixels. */
export const panelWidthIn = (width: number): number => Math.min(width * share, mostPixels);

interface FilteredScreenProps extends Omit<FilterDrawerProps, 'children'> {
  readonly panel: ComponentChildren;
  readonly children: ComponentChildren;
}

/** A screen with a filter panel: while that is open, the rest of the screen is inert. */
export const FilteredScreen = ({ panel, children, ...props }: FilteredScreenProps) => (
  <div class={css.screen}>
    <div class={css.front} inert={props.drawer.isOpen.value}>
      {children}
    </div>
    <FilterDrawer {...props}>{panel}</FilterDrawer>
  </div>
);

interface FilterDrawerProps {
  readonly drawer: FilterDrawerState;
  readonly children: ComponentChildren;
  readonly dimTestId?: string;
}

/** Holds the panel with the filters at the left edge of the positioned box around it, over all else there. */
export function FilterDrawer(props: FilterDrawerProps) {
  useChangeUnderFinger(props.drawer.isOpen.value);
  return props.drawer.isMounted.value ? <SlidingPanel {...props} /> : null;
}

function SlidingPanel({ drawer, children, dimTestId = 'filter-dim' }: FilterDrawerProps) {
  const panel = useRef<HTMLDivElement>(null);
  const isOpen = drawer.isOpen.value;
  const progress = drawer.progress.value;
  const close = () => drawer.closeFilterPanel();
  const closeWithEscape = useSidePanel(panel, isOpen, close);
  const isDragged = progress !== undefined;
  return (
    <div
      class={`${css.drawer} ${isOpen ? css.open : ''} ${isDragged ? css.dragged : ''}`}
      // Without this, a touch at the screen's edge would also pull out the app's own drawer.
      onTouchStart={(event) => event.stopPropagation()}
    >
      {/* biome-ignore lint/a11y: the tap beside is a shortcut; back and Escape do the same. */}
      <div
        class={css.dim}
        style={isDragged ? { opacity: progress } : {}}
        data-testid={dimTestId}
        onClick={close}
      />
      <div
        ref={panel}
        class={css.panel}
        style={{
          width: `min(${share * 100}%, ${mostPixels}px)`,
          ...(isDragged && { translate: `${(progress - 1) * 100}%` }),
        }}
        role="dialog"
        aria-label="筛选"
        tabIndex={-1}
        data-testid="filter-drawer"
        onKeyDown={closeWithEscape}
        onTransitionEnd={(event) => event.target === panel.current && drawer.leave()}
      >
        {children}
      </div>
    </div>
  );
}
