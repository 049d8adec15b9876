/*
 * Checks the path from raw events to the words of a row. The first two tests cover how events are
 * gathered and ordered, once from single events and once from rows that the service has already
 * grouped. The table after them feeds one group at a time to contentOf and compares its joined
 * text, what stands at its end and where it leads.
 */
import { expect, test } from 'vitest';
import type { JsonObject } from '../../values/json.ts';
import { contentOf } from './notification-content.ts';
import { groupNotificationItems, groupServerRows } from './notification-groups.ts';

/**
 * This is 02:00 UTC. The times of the events below have no zone and are read as UTC, so 01:40 is
 * twenty minutes before now.
 */
const now = Date.parse('2026-05-01T10:00:00+08:00');
const like = (created_at: string, fields: JsonObject = {}) => ({
  kind: 'like',
  image_id: 7,
  actor_id: 1,
  created_at,
  ...fields,
});

// Sorted by time, the like of 01:40 opens the first group and the one of 01:00 joins it later,
// which gives two members in first place. Likes without an image id stay apart even at equal
// times, the like of the day before gets its own row, and the unreadable time 'soon' sorts as 0
// and comes last.
test('likes of one work on one day are one row, which stands where the newest of them stood', () => {
  const items = [
    like('2026-05-01 01:00', { actor_id: 2 }),
    like('2026-04-30 01:00'),
    { kind: 'favorite', image_id: 7, created_at: '2026-05-01 01:30' },
    like('2026-05-01 01:40'),
    like('2026-05-01 01:20', { image_id: 8 }),
    like('2026-05-01 01:10', { image_id: '' }),
    like('2026-05-01 01:10', { image_id: '' }),
    { created_at: 'soon' },
  ];
  // Only the older of the two joined likes is new, which shows that one fresh member is enough for
  // the row. The set compares by identity, so it must hold the very object from items.
  const groups = groupNotificationItems(items, new Set([items[0]!]), now);
  const rows = groups.map(({ kind, today, members, fresh }) => [kind, today, members.length, fresh]);
  expect(rows).toEqual([
    ['like', true, 2, true],
    ['favorite', true, 1, false],
    ['like', true, 1, false],
    ['like', true, 1, false],
    ['like', true, 1, false],
    ['like', false, 1, false],
    ['', false, 1, false],
  ]);
  expect(groups[0]?.lead).toBe(items[3]);
});

// The times count as 3, 0, 5 and 3, because the string '9' is no number here, so c leads, a stays
// before d, and b ends the list. The actor 'none' is dropped, which leaves two members, while b
// has no actors and is its own single member. A fresh of 1 is not true and reads as false.
test('rows of the service keep its order where their times agree, and its words over those of the actors', () => {
  const actors = [{ actor_id: 1, actor_name: '甲', title: 'x' }, 'none', { actor_id: 2 }];
  const groups = groupServerRows([
    { kind: 'a', time: 3 },
    { kind: 'b', time: '9', fresh: 1 },
    { kind: 'c', time: 5.9, group: 'today', fresh: true, title: 'y', actors },
    { kind: 'd', time: 3 },
  ]);
  expect(groups.map(({ kind }) => kind)).toEqual(['c', 'a', 'd', 'b']);
  expect(groups[0]).toMatchObject({ today: true, fresh: true, lead: { actor_name: '甲', title: 'y' } });
  expect([groups[0]?.members.length, groups[3]?.fresh, groups[3]?.members.length]).toEqual([2, false, 1]);
});

const person = (actor_id: number, actor_name?: string) => ({ actor_id, actor_name });

// The members 1, 2, 1 and 3 are three people, hence 等 3 人 after the first two names. An actor id
// given as the string '42' leads to no profile. A link with something after its number falls back
// to the list of alerts. The kind 'constructor' makes sure that a name every object inherits is
// not taken for a known kind.
test.each<[string, JsonObject, JsonObject[], string, string | undefined, string | undefined]>([
  // kind, lead, further members, text, what stands at the end, where the row leads
  [
    'like',
    { ...person(1, ' 甲 '), image_id: 7 },
    [person(1, '甲')],
    '甲 点赞了你的作品',
    'work',
    '/artwork/7',
  ],
  ['favorite', { ...person(1, '甲'), image_id: 'b' }, [], '甲 收藏了你的作品', 'work', '/artwork/b'],
  ['like', person(1, '甲'), [person(2, '乙')], '甲、乙 点赞了你的作品', undefined, '/profile/0000000001'],
  [
    'like',
    { actor_id: 1, actor_username: 'jia' },
    [person(2, '乙'), person(1), person(3)],
    'jia、乙 等 3 人点赞了你的作品',
    undefined,
    '/profile/0000000001',
  ],
  [
    'follow',
    { ...person(42, '甲'), has_followed_back: false },
    [],
    '甲 关注了你',
    'follow',
    '/profile/0000000042',
  ],
  [
    'follow',
    { ...person(42, '甲'), has_followed_back: null },
    [],
    '甲 关注了你',
    undefined,
    '/profile/0000000042',
  ],
  ['follow', { actor_id: '42', has_followed_back: true }, [], '用户 关注了你', undefined, undefined],
  [
    'queue_share',
    { ...person(1, '甲'), queue_id: 3, queue_name: '雨天', image_id: 7 },
    [],
    '甲 把例图队列「雨天」共享给了你',
    '打开',
    '/mini-apps/reference-queues/3',
  ],
  [
    'photo_alert',
    { link: '/mini-apps/photo-calendar/alerts/12' },
    [],
    '摄影资讯 ',
    '查看',
    '/mini-apps/photo-calendar/alerts/12',
  ],
  [
    'photo_alert',
    { title: '日全食', body: '今晚', link: '/mini-apps/photo-calendar/alerts/12?x=1' },
    [],
    '日全食 今晚',
    '查看',
    '/mini-apps/photo-calendar/alerts',
  ],
  [
    'tag_reminder',
    { image_id: 'a b' },
    [],
    'Tag 修正提醒 您的图片有 Tag 尚未选择',
    '修改 Tag',
    '/search?image=a+b&edit=1',
  ],
  [
    'tag_reminder',
    { image_id: 'a', fixed: true },
    [],
    'Tag 修正提醒 您的图片有 Tag 尚未选择',
    '已修正',
    undefined,
  ],
  [
    'booking_reminder',
    { body: '明天', link: '/mini-apps/bookings/9' },
    [],
    '排单提醒 明天',
    '打开日历',
    '/mini-apps/bookings/9',
  ],
  [
    'booking_reminder',
    { link: '/mini-apps/bookings' },
    [],
    '排单提醒 ',
    '打开日历',
    '/mini-apps/bookings/calendar',
  ],
  [
    'booking_reminder',
    { link: '/mini-apps/bookings/\n', fixed: true },
    [],
    '排单提醒 ',
    '打开日历',
    undefined,
  ],
  ['archive_notice', {}, [], '无损原图提醒 ', '去取回', '/original-archive'],
  // Kinds that came after this version.
  ['constructor', person(1, '甲'), [], '甲 点赞了你的作品', undefined, '/profile/0000000001'],
  ['weather', { title: '台风', body: '注意安全' }, [], '台风 注意安全', undefined, undefined],
])('%s %j %j reads "%s"', (kind, lead, others, text, end, path) => {
  // The lead comes first among the members, as the grouping functions arrange it for single
  // events.
  const members = [lead, ...others];
  // The fields today, time and fresh are fixed because contentOf reads none of them.
  const content = contentOf({ kind, lead, members, today: true, time: now, fresh: false });
  expect(content.spans.map((span) => span.text).join('')).toBe(text);
  const { trailing } = content;
  // An action is compared by its label and the other endings by their type.
  expect([trailing?.type === 'action' ? trailing.label : trailing?.type, content.path]).toEqual([end, path]);
});
