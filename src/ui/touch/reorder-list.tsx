import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useRef, useState } from 'preact/hooks';
import { icons, PathIcon } from '../look/icons.tsx';
import { followReorder } from './reorder-drag.ts';
import css from './reorder-list.module.css';

export interface ReorderItem {
  readonly id: string;
  readonly label: string;
}

interface ReorderListProps<Item extends ReorderItem> {
  readonly items: readonly Item[];
  readonly renderItem: (item: Item) => ComponentChildren;
  /** From one place of the list to another; the list shows the new order when it is given it. */
  readonly onMove: (from: number, to: number) => void;
  readonly testId?: string;
}

/** Rows that change places: by dragging them at their handle, or with the arrow keys on it. */
export function ReorderList<Item extends ReorderItem>(props: ReorderListProps<Item>) {
  const { items, renderItem, onMove, testId } = props;
  const list = useRef<HTMLUListElement>(null);
  const move = useRef(onMove);
  move.current = onMove;
  const [moved, setMoved] = useState<string>();
  useEffect(() => followReorder(list.current!, (from, to) => move.current(from, to)), []);
  // The browser takes the focus from a row that changes its place in the page.
  useLayoutEffect(() => {
    if (moved) list.current!.querySelector<HTMLElement>(`[data-reorder="${CSS.escape(moved)}"]`)?.focus();
  }, [items, moved]);
  const moveWithKey = (event: KeyboardEvent, from: number) => {
    const to = from + ({ ArrowUp: -1, ArrowDown: 1 }[event.key] ?? 0);
    if (to === from) return;
    event.preventDefault();
    if (!items[to]) return;
    setMoved(items[from]!.id);
    onMove(from, to);
  };
  const place = items.findIndex(({ id }) => id === moved);
  return (
    <>
      <ul ref={list} class={css.list} data-testid={testId}>
        {items.map((item, index) => (
          <li key={item.id} class={css.row}>
            {renderItem(item)}
            <button
              type="button"
              class={css.handle}
              aria-label={`移动“${item.label}”，用上下方向键`}
              data-reorder={item.id}
              onKeyDown={(event) => moveWithKey(event, index)}
              onBlur={() => setMoved(undefined)}
            >
              <PathIcon commands={icons.dragHandle} size={20} />
            </button>
          </li>
        ))}
      </ul>
      <p class="for-readers" role="status">
        {place >= 0 && `${items[place]!.label}，第 ${place + 1} 项，共 ${items.length} 项`}
      </p>
    </>
  );
}
