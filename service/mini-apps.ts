/** What can sit in the navigation bar and on the page "更多". */
export interface MiniApp {
  /**
   * Saved layouts hold these keys, and `replyOf` in the navigation takes for granted that a saved
   * slot is still found in the list. A key that is renamed or removed therefore breaks the reply
   * for users who have it in their bar.
   */
  readonly key: string;
  readonly label: string;
  /**
   * The list at `/api/app/v1/mini-apps` leaves out 'core' and shows the other groups.
   */
  readonly group: 'core' | 'mini_app' | 'bookings' | 'mine';
  /**
   * May carry a fragment: `color_assistant` and `shooting_tools` share one page and differ just by
   * `#palette`.
   */
  readonly path: string;
  /**
   * One string per shape, with its kind before the colon; what follows `p:` is SVG path data. The
   * navigation passes the strings on unchanged.
   */
  readonly icon: readonly string[];
  /**
   * Left out, it reaches the client as an empty list.
   */
  readonly subs?: readonly string[];
  /** Its headline on the home page, which offers only mini apps with one. */
  readonly title?: string;
  /**
   * Left out, it counts as false. Users without a membership still see such an entry, marked as
   * locked.
   */
  readonly memberOnly?: boolean;
}

/**
 * Shared by the icons of `bookings` and `availability`, which each add a path of their own.
 */
const calendar = ['r:4,5,16,15,2', 'p:M4 10h16M8 3v4M16 3v4'];

/**
 * The order counts: entries and home cards are sent in it, and keys that a user's saved order
 * lacks follow in it after the saved ones. A new mini app thus also shows up for users who have
 * arranged their page.
 */
export const miniApps: readonly MiniApp[] = [
  { key: 'search', label: '搜索', group: 'core', path: '/search', icon: ['c:11,11,7', 'p:m20 20-3.5-3.5'] },
  {
    key: 'following',
    label: '关注',
    group: 'core',
    path: '/following',
    icon: ['c:9,8,3.5', 'p:M2.5 20a6.5 6.5 0 0 1 13 0', 'p:M17 8.5l1.6 1.6L22 6.7'],
  },
  {
    key: 'ranking',
    label: '排行榜',
    group: 'core',
    path: '/ranking',
    icon: ['p:M8 4h8v5a4 4 0 0 1-8 0V4ZM8 6H4v1a4 4 0 0 0 4 4M16 6h4v1a4 4 0 0 1-4 4M12 13v4M8 21h8M9 17h6'],
  },
  {
    key: 'bookings',
    label: '排单表',
    group: 'bookings',
    title: '漫展约拍，\n一张表排清楚',
    path: '/mini-apps/bookings',
    icon: [...calendar, 'p:m9 15 2 2 4-4'],
    subs: ['日历', '漫展', '收支'],
  },
  {
    key: 'bookings_tasks',
    label: '我的任务',
    group: 'bookings',
    path: '/mini-apps/bookings/tasks',
    icon: ['r:4,4,16,16,3', 'p:m8 12 3 3 5-6'],
    subs: ['修图', '交付', '尾款'],
  },
  {
    key: 'availability',
    label: '档期',
    group: 'bookings',
    path: '/mini-apps/bookings/availability',
    icon: [...calendar, 'p:M8 14h3M13 14h3M8 17h3'],
    subs: ['空闲日子', '分享图'],
  },
  {
    key: 'reference_queues',
    label: '例图队列',
    group: 'mini_app',
    title: '带去现场，\n逐张对照',
    path: '/mini-apps/reference-queues',
    icon: ['r:3,5,12,14,2', 'p:M18 7v10M21 9v6', 'p:m3 16 4-4 4 4'],
    subs: ['参考图', '拍摄策划单'],
  },
  {
    key: 'publish',
    label: '发布助手',
    group: 'mini_app',
    title: '切图拼图，\n一次发好',
    path: '/mini-apps/publish',
    icon: ['p:M4 12 20 4l-5 16-4-6-7-2Z', 'p:m11 14 9-10'],
    subs: ['切图', '拼图', '文案'],
  },
  {
    key: 'color_assistant',
    label: '色彩助手',
    group: 'mini_app',
    path: '/mini-apps/shooting-tools#palette',
    icon: ['c:9,9,5', 'c:15,9,5', 'c:12,15,5'],
    subs: ['取色', '配色'],
  },
  {
    key: 'shooting_tools',
    label: '拍摄工具',
    group: 'mini_app',
    title: '光线和时间，\n出门前算好',
    path: '/mini-apps/shooting-tools',
    icon: [
      'c:12,12,4',
      'p:M12 3v2M12 19v2M3 12h2M19 12h2M5.6 5.6 7 7M17 17l1.4 1.4M5.6 18.4 7 17M17 7l1.4-1.4',
    ],
    subs: ['摄影日历', '色温', '光比'],
  },
  {
    key: 'favorites',
    label: '收藏',
    group: 'mine',
    path: '/favorites',
    icon: ['p:m12 3 2.7 5.6 6.1.8-4.4 4.3 1 6.1L12 17l-5.4 2.8 1-6.1-4.4-4.3 6.1-.8Z'],
  },
  {
    key: 'history',
    label: '浏览记录',
    group: 'mine',
    path: '/history',
    icon: ['c:12,12,9', 'p:M12 7v5l3 2'],
  },
  {
    key: 'library',
    label: '私人图库',
    group: 'mine',
    title: '只有自己\n看得到',
    path: '/library',
    icon: ['r:4,5,7,7,1.5', 'r:13,5,7,7,1.5', 'r:4,14,7,6,1.5', 'r:13,14,7,6,1.5'],
    memberOnly: true,
  },
  {
    key: 'creator_card',
    label: '我的卡片',
    group: 'mine',
    path: '/creator/home',
    icon: ['r:3,5,18,14,2.5', 'c:8.5,11,2', 'p:M5.5 16c.6-1.6 1.7-2.4 3-2.4s2.4.8 3 2.4M14 10h4M14 13.5h3'],
  },
];
