/*
 * Draws the button that opens and closes the menu of new ledger entries, and the menu itself with
 * one row for each entry of newItems. Neither keeps whether the menu is open: the owner passes
 * that in and is told of taps through onTap and onDone. Picking a row first reports onDone and
 * then opens a page or the task editor for the given day.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { menuItems, moveInMenu } from '../../ui/layers/menus.tsx';
import { useBorrowedFocus } from '../../ui/layers/own-focus.ts';
import { PathIcon } from '../../ui/look/icons.tsx';
import { formatMonthDayWeekday } from '../../values/days.ts';
import { joinWords } from '../common/join-parts.ts';
import { openTodoEditorSheet } from '../tasks/todo-editor-sheet.tsx';
import { newShootPlanRoute } from './entry-routes.ts';
import css from './new-item-menu.module.css';
import { type NewItemKind, newItems } from './sections.ts';

interface NewItemMenuProps {
  readonly day: string;
  readonly start: string;
  readonly onDone: () => void;
}

export function NewItemMenu({ day, start, onDone }: NewItemMenuProps) {
  const app = useAppScope();
  const startNewBookingItem = async (kind: NewItemKind) => {
    // The owner hears of the choice before anything opens. Called last, it would wait in the task
    // branch until the sheet's promise has settled.
    onDone();
    // Only a shoot takes the start time along; the other two kinds get the day alone.
    if (kind === 'shoot') app.openPath(newShootPlanRoute(day, start));
    else if (kind === 'convention') app.openRoute(`/mini-apps/bookings/events/new?date=${day}`);
    else await openTodoEditorSheet(app, undefined, day);
  };
  const menu = useRef<HTMLDivElement>(null);
  // Both assertions rest on the menu being rendered when this runs and on newItems not being
  // empty.
  useBorrowedFocus(() => menuItems(menu.current!)[0]!);
  const when = joinWords(formatMonthDayWeekday(day), start);
  return (
    <div
      ref={menu}
      class={css.menu}
      role="menu"
      aria-label="新建"
      data-testid="bk-fab-menu"
      onKeyDown={moveInMenu}
    >
      {newItems.map(({ kind, label, icon }) => (
        <button
          key={kind}
          type="button"
          role="menuitem"
          class={css.item}
          data-testid={`bk-fab-${kind}`}
          onClick={() => void startNewBookingItem(kind)}
        >
          <span class={css.label}>
            {label}
            {kind === 'shoot' && <span class={css.when}>{when}</span>}
          </span>
          <span class={css.tile}>
            <PathIcon commands={icon} size={20} strokeWidth={2} />
          </span>
        </button>
      ))}
    </div>
  );
}

export function NewItemButton({ open, onTap }: { open: boolean; onTap: () => void }) {
  return (
    <button
      type="button"
      class={`${css.button} ${open ? css.open : ''}`}
      aria-label={open ? '收起新建菜单' : '新建'}
      aria-expanded={open}
      data-testid="bk-fab"
      onClick={onTap}
    >
      <span class={css.plus}>
        <PathIcon commands={plusIcon} size={24} strokeWidth={2.4} />
      </span>
      新建
    </button>
  );
}

/**
 * It may stand below its user because it is read only when the button renders, after the module
 * has been evaluated.
 */
const plusIcon = ['p:M12 5v14M5 12h14'];
