/*
 * Shows a menu as a layer of the shared stack. The panel is first drawn, then measured and placed
 * against its button, and only then takes the focus on its first usable item, from where the keys
 * move on. Items do not close the menu themselves: their `onTap` has to call the `close` given to
 * `render`.
 */
import type { ComponentChildren } from 'preact';
import { useLayoutEffect, useRef } from 'preact/hooks';
import { type IconCommands, PathIcon } from '../look/icons.tsx';
import { type LayerOptions, layers } from './layer-stack.ts';
import css from './menus.module.css';

/**
 * Opens a menu at a button; resolves to what it was closed with. It hangs from the button's lower right
 * corner, or stands on it where there is no room below.
 */
export function showMenuRoute<T = string>(
  button: Element,
  render: (close: (result?: T) => void) => ComponentChildren,
  { testId, label, ...options }: LayerOptions = {},
): Promise<T | undefined> {
  return layers.open<T>(
    'menu',
    (close) => (
      <MenuPanel button={button} label={label} testId={testId}>
        {render(close)}
      </MenuPanel>
    ),
    options,
  );
}

const gap = 4;

interface MenuPanelProps {
  readonly button: Element;
  readonly label?: string;
  readonly testId?: string;
  readonly children: ComponentChildren;
}

function MenuPanel(props: MenuPanelProps) {
  const panel = useRef<HTMLDivElement>(null);
  // A layout effect runs before the browser paints, so the menu is never seen unplaced. Placing
  // comes before focusing, and `preventScroll` keeps the focus from shifting anything.
  useLayoutEffect(() => {
    const menu = panel.current!;
    place(menu, props.button);
    menuItems(menu)[0]?.focus({ preventScroll: true });
  }, [props.button]);
  return (
    <div
      ref={panel}
      class={css.panel}
      role="menu"
      aria-label={props.label}
      data-testid={props.testId}
      onKeyDown={moveInMenu}
    >
      {props.children}
    </div>
  );
}

function place(menu: HTMLElement, button: Element): void {
  const anchor = button.getBoundingClientRect();
  // `top` and `right` count from the offset parent, so window coordinates are converted to it.
  const screen = menu.offsetParent!.getBoundingClientRect();
  const below = anchor.bottom - screen.top + gap;
  const above = anchor.top - screen.top - gap - menu.offsetHeight;
  // On a screen 800 high, a menu of 200 under a button ending at 140 gets top 144. For a button
  // from 740 to 780 it would end at 984, so it goes to 536.
  const fits = below + menu.offsetHeight <= screen.height - gap;
  const right = screen.right - anchor.right + gap;
  menu.style.top = `${fits ? below : Math.max(gap, above)}px`;
  menu.style.right = `${Math.max(gap, Math.min(right, screen.width - menu.offsetWidth - gap))}px`;
}

export const menuItems = (menu: Element) => [
  ...menu.querySelectorAll<HTMLElement>('[role=menuitem]:not(:disabled)'),
];

export function moveInMenu(event: KeyboardEvent & { currentTarget: HTMLElement }): void {
  const all = menuItems(event.currentTarget);
  const now = all.indexOf(document.activeElement as HTMLElement);
  const next = { ArrowDown: now + 1, ArrowUp: now - 1, Home: 0, End: -1 }[event.key];
  if (next === undefined) return;
  event.preventDefault();
  // With three items, 3 % 3 gives the first and -1 stays -1, which `at` reads as the last. An
  // empty menu finds nothing to focus.
  all.at(next % all.length)?.focus();
}

interface MenuItemProps {
  readonly label: string;
  readonly onTap?: () => void;
  readonly icon?: IconCommands;
  readonly danger?: boolean;
  readonly testId?: string;
}

export function MenuItem({ label, onTap, icon, danger, testId }: MenuItemProps) {
  return (
    <button
      type="button"
      role="menuitem"
      class={`${css.item} ${danger ? css.danger : ''}`}
      disabled={!onTap}
      data-testid={testId}
      onClick={() => onTap?.()}
    >
      {icon && <PathIcon commands={icon} size={18} />}
      {label}
    </button>
  );
}

export function MenuDivider() {
  return <hr class={css.divider} />;
}
