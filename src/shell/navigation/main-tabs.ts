import { type IconCommands, icons } from '../../ui/look/icons.tsx';
import { isUnder, normalizedRoutePath } from './links.ts';

export type MainTab = 'search' | 'following' | 'upload' | 'ranking' | 'miniApps';

interface TabEntry {
  readonly path: string;
  readonly label: string;
  readonly icon: IconCommands;
}

export const mainTabs: Readonly<Record<MainTab, TabEntry>> = {
  search: { path: '/search', label: '搜索', icon: icons.search },
  following: {
    path: '/following',
    label: '关注',
    icon: ['c:9,8,3.5', 'p:M2.5 20a6.5 6.5 0 0 1 13 0', 'p:M17 8.5l1.6 1.6L22 6.7'],
  },
  upload: { path: '/upload', label: '上传', icon: icons.add },
  ranking: {
    path: '/ranking',
    label: '排行榜',
    icon: ['p:M8 4h8v5a4 4 0 0 1-8 0V4ZM8 6H4v1a4 4 0 0 0 4 4M16 6h4v1a4 4 0 0 1-4 4M12 13v4M8 21h8M9 17h6'],
  },
  miniApps: { path: '/mini-apps', label: '更多', icon: icons.grid },
};

/** Uploading is an action: no path makes it the current tab. */
const pathTabs = ['search', 'following', 'ranking', 'miniApps'] as const;

export const mainTabForPath = (link: string): MainTab | undefined =>
  pathTabs.find((tab) => isUnder(normalizedRoutePath(link), mainTabs[tab].path));

/** An entry that the user has put into the navigation bar. */
export interface TabSlot {
  readonly id: string;
  readonly label: string;
  readonly icon: IconCommands;
  readonly path: string;
  /** What a tap opens. */
  readonly href: string;
}

/** Where back leaves the app instead of going up: the start page and the places of the navigation bar. */
export function isMainTabPath(link: string, slots: readonly TabSlot[] = []): boolean {
  const path = normalizedRoutePath(link);
  if (path === '/' || pathTabs.some((tab) => mainTabs[tab].path === path)) return true;
  return slots.some(({ href }) => href !== '' && normalizedRoutePath(href) === path);
}
