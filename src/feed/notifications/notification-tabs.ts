/*
 * Defines the tabs of the notification list and sums up the unread number on each. A tab is tied
 * to its events only through its categories, so the list and the badge cannot disagree about what
 * belongs to it.
 */
import { type NotificationCategory, notificationCategories } from './notification-kinds.ts';
import type { UnreadSummary } from './unread-summary.ts';

interface NotificationTab {
  readonly key: string;
  readonly label: string;
  /** The categories whose events it shows; the announcements come with the summary. */
  readonly categories: readonly NotificationCategory[];
}

export const notificationTabs: readonly NotificationTab[] = [
  { key: 'all', label: '全部', categories: notificationCategories },
  { key: 'engagement', label: '点赞收藏', categories: ['engagement'] },
  { key: 'follows', label: '关注', categories: ['follows'] },
  { key: 'reminders', label: '提醒', categories: ['reminders'] },
  { key: 'alerts', label: '资讯', categories: ['alerts'] },
  { key: 'announcements', label: '公告', categories: [] },
];

/**
 * An unknown key gives an empty list, the same as the tab for announcements.
 */
export const categoriesOf = (tabKey: string): readonly string[] =>
  notificationTabs.find(({ key }) => key === tabKey)?.categories ?? [];

/**
 * Missing counts add 0, so there is no badge number before the summary has arrived.
 */
export const notificationTabBadgeCount = (summary: UnreadSummary | undefined, tabKey: string): number =>
  categoriesOf(tabKey).reduce((sum, category) => sum + (summary?.counts[category] ?? 0), 0);
