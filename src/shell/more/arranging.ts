import { type MiniAppsLayout, type PageOrder, pageIds } from './mini-apps-layout.ts';

/**
 * One change of the page's arrangement, put in such words that it means the same on a later layout:
 * someone else may have arranged the page in the meantime.
 */
export type ArrangeStep = (lists: PageOrder, rows: ReadonlySet<string>) => PageOrder;

const without = (ids: readonly string[], id: string) => ids.filter((other) => other !== id);

export const pinEntry =
  (id: string): ArrangeStep =>
  (lists) => ({ ...lists, pinned: [...without(lists.pinned, id), id] });

export const unpinEntry =
  (id: string): ArrangeStep =>
  (lists) => ({ ...lists, pinned: without(lists.pinned, id) });

export const hideEntry =
  (id: string): ArrangeStep =>
  (lists) => ({ ...lists, pinned: without(lists.pinned, id), hidden: [...without(lists.hidden, id), id] });

export const showEntry =
  (id: string): ArrangeStep =>
  (lists) => ({ ...lists, hidden: without(lists.hidden, id) });

/** Puts an entry between its new neighbours, of which either may have gone by then. */
export const moveEntry =
  (id: string, before: string | undefined, after: string | undefined): ArrangeStep =>
  (lists, rows) => {
    const shown = lists.order.filter((other) => rows.has(other));
    const at = shown.indexOf(id);
    const [former, next] = [shown.indexOf(before ?? ''), shown.indexOf(after ?? '')];
    const isThere = former < at && (next < 0 || at < next);
    if (at < 0 || isThere) return lists;
    const rest = without(shown, id);
    const moved = rest.toSpliced(former < 0 ? rest.indexOf(after ?? '') : rest.indexOf(before!) + 1, 0, id);
    // What the page does not show keeps its place in the whole order.
    return { ...lists, order: lists.order.map((other) => (rows.has(other) ? moved.shift()! : other)) };
  };

/** Pinned entries first, hidden ones last; within each group the order stays. */
export function regroup(lists: PageOrder): PageOrder {
  const isHidden = (id: string) => lists.hidden.includes(id);
  const isPinned = (id: string) => !isHidden(id) && lists.pinned.includes(id);
  const { order } = lists;
  return {
    ...lists,
    order: [
      ...order.filter(isPinned),
      ...order.filter((id) => !isPinned(id) && !isHidden(id)),
      ...order.filter(isHidden),
    ],
  };
}

/** The entries that can be arranged. */
export function arrangeableIds(layout: MiniAppsLayout): ReadonlySet<string> {
  const known = new Set([...layout.visible, ...layout.hidden]);
  return new Set(pageIds(layout, layout.order).filter((id) => known.size === 0 || known.has(id)));
}
