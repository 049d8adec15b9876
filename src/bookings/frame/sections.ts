/*
 * Holds the fixed tables from which the ledger's navigation and its menu of new entries are built.
 * Each entry joins a key or id to its Chinese label and, where it has them, a route and an icon
 * drawn from path commands.
 */
import type { IconCommands } from '../../ui/look/icons.tsx';

export type BookingsSection = 'calendar' | 'tasks' | 'home' | 'availability';

interface SectionEntry {
  readonly key: BookingsSection;
  readonly label: string;
  readonly route: string;
  readonly icon: IconCommands;
}

/**
 * Shared by the section "home" and the new item "convention", so a change shows in both.
 */
const eventIcon: IconCommands = ['p:M5 5h14v14H5zM5 10h14M10 10v9'];

/**
 * The calendar's route is the beginning of the other three, so a comparison by prefix alone would
 * match it for each section.
 */
export const sections: readonly SectionEntry[] = [
  {
    key: 'calendar',
    label: '日历',
    route: '/mini-apps/bookings',
    icon: ['r:4,5,16,15,2', 'p:M4 10h16M9 3v4M15 3v4'],
  },
  {
    key: 'tasks',
    label: '我的任务',
    route: '/mini-apps/bookings/tasks',
    icon: ['c:12,12,8', 'p:m8.5 12 2.4 2.4 4.6-4.8'],
  },
  { key: 'home', label: '漫展', route: '/mini-apps/bookings/events', icon: eventIcon },
  {
    key: 'availability',
    label: '档期',
    route: '/mini-apps/bookings/availability',
    icon: ['c:12,12,8', 'p:M12 7.5V12l3 2'],
  },
];

/** Further entries of the drawer, and of the menu "更多操作". The export has no route: it is no page. */
export const ledgerPages: readonly {
  readonly id: string;
  readonly label: string;
  readonly route?: string;
}[] = [
  { id: 'money', label: '收支', route: '/mini-apps/bookings/money' },
  { id: 'prices', label: '价位设置', route: '/mini-apps/bookings/prices' },
  { id: 'archived', label: '已归档的漫展', route: '/mini-apps/bookings/archived' },
  { id: 'export', label: '导出 Excel' },
];

/**
 * A kind added here also needs its own branch in NewItemMenu, where whatever is neither shoot nor
 * convention opens the task editor.
 */
export type NewItemKind = 'shoot' | 'convention' | 'todo';

export const newItems: readonly {
  readonly kind: NewItemKind;
  readonly label: string;
  readonly icon: IconCommands;
}[] = [
  {
    kind: 'shoot',
    label: '正片',
    icon: ['p:M4 8h3l2-3h6l2 3h3v11H4zM12 16.5a3.5 3.5 0 1 0 0-7 3.5 3.5 0 0 0 0 7z'],
  },
  { kind: 'convention', label: '漫展', icon: eventIcon },
  { kind: 'todo', label: '待办', icon: ['p:M5 12.5l4 4L19 7'] },
];
