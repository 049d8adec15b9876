/*
 * Turns a user's membership into the reply for the drawer: the bar's words, the expiry, and the
 * user's quotas beside those on offer. One decision runs through it, whether the user is a member
 * now; the end date, which outlasts the membership, then tells former members from people who
 * never were.
 */
import type { Json } from '../core/area.ts';
import { wholeOf } from '../core/read-fields.ts';
import { dayText } from './day-text.ts';
import { type Limits, limits, type Members } from './members.ts';
import { renewalDays } from './overview.ts';

const minute = 60_000;

const quotasOf = ({ queues, queuePictures }: Limits): Json => ({
  shoot_queues: queues,
  shoot_queue_items: queuePictures,
});

/** Membership in short, as the drawer and the lists of queues show it. */
export function describeAccount(
  members: Members,
  userId: number,
  now: number,
  query: URLSearchParams,
  renews: boolean,
): Json {
  const isMember = members.isMember(userId);
  const until = members.until(userId);
  const own = members.limitsOf(userId);
  // Adds the reminder to the reply only near the end: someone whose contract charges the next
  // month needs none, and former members get '续费' in the bar itself.
  const isEnding = isMember && !renews && until !== undefined && until - now < renewalDays * 24 * 60 * minute;
  const free = { title: '免费会员', detail: `· ${own.queues} 个例图队列`, action: '开通' };
  const former = { title: '会员已到期', detail: '', action: '续费' };
  const current = {
    title: '高级会员',
    detail: '',
    action: `${dayText(until ?? 0, now, wholeOf(query.get('tz_offset')))}到期`,
  };
  return {
    vip_bar: { vip: isMember, ...(isMember ? current : until === undefined ? free : former) },
    ...(isEnding && { vip_renewal: { action: '续费' } }),
    entitlement: {
      tier: isMember ? 'VIP' : 'FREE',
      tier_code: isMember ? '1' : '0',
      expires: until === undefined ? null : Math.floor(until / 1000),
      quotas: quotasOf(own),
    },
    catalog: { quotas: { free: quotasOf(limits.free), vip: quotasOf(limits.member) } },
  };
}
