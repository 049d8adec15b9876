import { isUnder, normalizedRoutePath } from './links.ts';
import { isMainTabPath } from './main-tabs.ts';
import { bookingScreenForPath, miniAppScreenForPath } from './native-routes.ts';

/** The tools below "更多" have a bar with their title, and no navigation bar. */
export function isMiniAppsSectionPath(link: string): boolean {
  const path = normalizedRoutePath(link);
  if (path.startsWith('/mini-apps/') || path.startsWith('/plan/')) return true;
  return isUnder(path, '/library') || isUnder(path, '/creator');
}

const titles: readonly (readonly [parent: string, title: string])[] = [
  ['/mini-apps/reference-queues', '例图队列'],
  ['/plan', '拍摄策划单'],
  ['/mini-apps/publish', '发布助手'],
  ['/mini-apps/bookings/tasks', '我的任务'],
  ['/mini-apps/bookings/availability', '档期'],
  ['/mini-apps/bookings', '排单表'],
  ['/mini-apps/shoot-plans', '摄影策划'],
  ['/mini-apps/shooting-tools', '拍摄工具'],
  ['/mini-apps/photo-calendar', '拍摄工具'],
  ['/library', '私人图库'],
  ['/creator', '我的卡片'],
];

export function sectionTitleForPath(link: string): string {
  const path = normalizedRoutePath(link);
  if (isUnder(path, '/mini-apps/reference-queues') && path.endsWith('/plan')) return '拍摄策划单';
  return titles.find(([parent]) => isUnder(path, parent))?.[1] ?? '更多';
}

const screenForPath = (path: string) => bookingScreenForPath(path) ?? miniAppScreenForPath(path);

/** The four sections of the ledger stand side by side, though their paths do not say so. */
const ledgerSections = new Set(['bookingCalendar', 'bookingTasks', 'bookings', 'availability']);

/** Where "up" leads: the next place above that is another screen. */
export function parentRoutePath(link: string): string {
  const path = normalizedRoutePath(link);
  const own = screenForPath(path);
  if (own && ledgerSections.has(own)) return '/mini-apps';
  const segments = path.split('/').filter(Boolean);
  while (segments.length > 1) {
    segments.pop();
    const candidate = `/${segments.join('/')}`;
    const other = screenForPath(candidate);
    if (isMainTabPath(candidate) || (other && other !== own)) return candidate;
  }
  return '/';
}
