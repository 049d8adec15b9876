import type { Members } from '../billing/members.ts';

/** Whether this user may have untouched files kept, and if not, why. */
export function archiveFor(members: Members, userId: number) {
  const vip = members.isMember(userId);
  return {
    enabled: true,
    allowed: vip,
    vip,
    vip_only: true,
    message: vip ? '' : '上传无损原图是会员功能，开通会员后可用。',
  };
}
