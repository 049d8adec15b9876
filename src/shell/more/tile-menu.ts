/*
 * Opens the menu of one tile and carries out the choice. Changes to the page and to the bar run
 * through state.change, which is handed the save and sometimes a message. Placing the entry in the
 * bar asks a second question first, and sorting opens a sheet of its own.
 */
import { openArrangeSheet } from './arrange-sheet.tsx';
import { hideEntry, pinEntry, showEntry, unpinEntry } from './arranging.ts';
import { entryWithId } from './mini-apps-layout.ts';
import type { MorePageState } from './more-page-state.ts';
import type { NavLayoutState } from './nav-layout-state.ts';
import { showNavOptionsSheet } from './nav-options.tsx';
import { chooseSlotForEntry } from './slot-choices.ts';

/** What a long press on a tile offers. */
export async function showTileMenu(state: MorePageState, nav: NavLayoutState, id: string): Promise<void> {
  const layout = nav.layout.peek();
  if (!layout) return;
  const at = layout.slots.findIndex((slot) => slot.id === id);
  const isPinned = layout.pinned.includes(id);
  // A hidden tile can only be shown again; pinning and hiding are offered for visible ones.
  const placing = layout.hidden.includes(id)
    ? [{ value: 'show', label: '恢复显示' }]
    : [
        isPinned ? { value: 'unpin', label: '取消置顶' } : { value: 'pin', label: '置顶' },
        { value: 'hide', label: '隐藏' },
      ];
  const options = [
    ...placing,
    { value: 'nav', label: '放到导航栏', detail: at >= 0 ? `已在第 ${at + 1} 格` : undefined },
    { value: 'sort', label: '整理顺序' },
  ];
  const choice = await showNavOptionsSheet(entryWithId(layout, id)?.label || id, [{ options }]);
  // The page may have been left while the menu was open; the choice is dropped then.
  if (!state.isShown) return;
  // A dismissed menu gives undefined, which matches no case, so nothing happens.
  switch (choice) {
    case 'show':
      return state.change(() => nav.changePage(showEntry(id)));
    case 'pin':
      return state.change(() => nav.changePage(pinEntry(id)));
    case 'unpin':
      return state.change(() => nav.changePage(unpinEntry(id)));
    case 'hide':
      return state.change(() => nav.changePage(hideEntry(id)), '已隐藏，可在页面底部恢复');
    case 'nav': {
      const index = await chooseSlotForEntry(layout, id);
      // The cell with index 0 is a valid answer, hence the comparison with undefined.
      if (index !== undefined) await state.change(() => nav.putIntoSlot(index, id), '已放到导航栏');
      return;
    }
    case 'sort':
      return openArrangeSheet(state, nav);
  }
}
