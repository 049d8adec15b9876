import { useRef, useState } from 'preact/hooks';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { PathIcon } from '../../ui/look/icons.tsx';
import { AxisDragListener, AxisDragTracker } from '../../ui/touch/drag-tracking.tsx';
import { panelWidthIn } from '../tag-filter/filter-drawer.tsx';
import type { FilterDrawerState } from '../tag-filter/filter-drawer-state.ts';
import css from './filter-side-tab.module.css';

/** The tab at the screen's left edge that opens the panel with the filters: by a tap, or pulled by a finger. */
export function FilterSideTab({ drawer, count }: { drawer: FilterDrawerState; count: number }) {
  const [tracker] = useState(() => new AxisDragTracker('horizontal', true));
  const place = useRef<HTMLDivElement>(null);
  return (
    // Without this, a touch so near the screen's edge would also pull out the app's own drawer.
    <div ref={place} class={css.place} onTouchStart={(event) => event.stopPropagation()}>
      <AxisDragListener
        tracker={tracker}
        canStart={() => !drawer.isOpen.peek()}
        onUpdate={(way) =>
          drawer.dragFilterPanel(way, panelWidthIn(place.current!.parentElement!.clientWidth))
        }
        onEnd={(velocity) => drawer.endFilterPanelDrag(velocity)}
      >
        <Pressable
          class={css.tab!}
          testId="filter-open"
          // The click that ends a drag is ignored.
          onTap={() => tracker.justEnded || drawer.openFilterPanel()}
        >
          <PathIcon commands={['p:M4 6h16M7 12h10M10 18h4']} size={18} strokeWidth={2} />
          <span class={css.word}>筛选</span>
          {count > 0 && <span class={css.count}>{count}</span>}
        </Pressable>
      </AxisDragListener>
    </div>
  );
}
