/*
 * Takes reports about users, cards and images, and shows users their own reports next to their
 * appeals and notices. A report keeps the label of its target and the reason as texts, so it can
 * be listed later without looking either up. The routes and the removal of departed users' reports
 * work on one list in the store.
 */
import { badRequest, get, type Json, notFound, post, Refusal, type Route } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';
import { addNewest, dropFrom } from '../core/lists.ts';
import { isLonger, textOf, trimmed } from '../core/values.ts';
import { appealStore, listedAppeal, noticeOf, utcText } from './appeals.ts';
import type { AccountDesk } from './desk.ts';

interface Report {
  readonly id: number;
  readonly userId: number;
  readonly type: string;
  readonly targetId: string;
  /**
   * Written down when the report is made: a later change of the user's name or the image's title
   * doesn't show here.
   */
  readonly label: string;
  readonly reason: string;
  readonly description: string;
  readonly createdAt: number;
}

const longestDescription = 500;
const longestId = 100;
/** Of one user. */
const mostReports = 200;

const common = [
  { id: 'infringement', label: '侵权或盗图' },
  { id: 'porn', label: '色情低俗' },
  { id: 'abuse', label: '辱骂骚扰' },
  { id: 'fraud', label: '诈骗或虚假信息' },
];
const reasons = [...common, { id: 'ai', label: 'AI 作品未标注' }, { id: 'other', label: '其他' }];
const cardReasons = [...common, { id: 'impersonation', label: '冒充他人' }, { id: 'other', label: '其他' }];

const reportsOf = ({ context }: AccountDesk) => context.store.section<Report[]>('reports', () => []);

/** Also removes what others have reported about such users, as it names them. */
export function forgetReports(desk: AccountDesk, hasLeft: HasLeft): void {
  // The type has to be tested, as hasLeft takes any positive number without an account for a
  // departed user. An image id made up of digits would pass for one, and its report would be lost.
  const isAbout = ({ type, targetId }: Report) => type === 'user' && hasLeft(Number(targetId));
  dropFrom(reportsOf(desk), (report) => hasLeft(report.userId) || isAbout(report));
}

/** How the report names what it is about. */
function labelOf(desk: AccountDesk, type: string, id: string): string {
  if (id.length > longestId) throw badRequest('不能举报这个内容。');
  if (type === 'user') {
    const account = desk.book.find(Number(id));
    if (!account) throw notFound('用户不存在。');
    return `用户 ${account.displayName}`;
  }
  // An empty id matches neither of these two lines and ends at the refusal below.
  if (type === 'creator_page' && id) return `卡片 ${id}`;
  if (type === 'image' && id) return `图片 ${desk.works.titleOf(id)}`;
  throw badRequest('不能举报这个内容。');
}

export const reportRoutes = (desk: AccountDesk): Route[] => {
  // Held for as long as the routes exist, so the list must be changed in place. If another array
  // took its place in the store, these handlers would go on with the old one.
  const reports = reportsOf(desk);
  const appeals = appealStore(desk);

  return [
    get('/api/reports/reasons', () => ({
      reasons,
      card_reasons: cardReasons,
      description_max: longestDescription,
    })),

    post('/api/reports', ({ userId, body }): Json => {
      const type = trimmed(body.target_type);
      const targetId = trimmed(body.target_id);
      // This also checks the target: it throws for an unknown type, so only the three known ones
      // get past it.
      const label = labelOf(desk, type, targetId);
      const known = type === 'creator_page' ? cardReasons : reasons;
      // The choice depends on the target: "ai" is refused for a card, and "impersonation" for
      // anything else.
      const reason = known.find(({ id }) => id === body.reason);
      if (!reason) throw badRequest('请选择举报原因。');
      const description = textOf(body.description);
      if (isLonger(description, longestDescription)) {
        throw badRequest(`补充说明最多 ${longestDescription} 个字。`);
      }
      if (type === 'user' && Number(targetId) === userId) throw badRequest('不能举报自己。');
      if (reports.some((one) => one.userId === userId && one.type === type && one.targetId === targetId)) {
        throw new Refusal(409, 'already_reported', '你已经举报过，我们正在处理。');
      }
      // One more than the highest id, beginning with 701. After 701 and 705 comes 706: gaps left
      // by removed reports aren't filled, whereas counting the entries could give an id that is
      // still in use.
      const id = Math.max(700, ...reports.map((one) => one.id)) + 1;
      const createdAt = desk.now;
      const report = { id, userId, type, targetId, label, reason: reason.label, description, createdAt };
      // The limit counts this user's reports only, so that somebody who sends many doesn't push
      // out those of others.
      addNewest(reports, report, mostReports, (one) => one.userId === userId);
      return { message: '已收到举报，我们会尽快处理。' };
    }),

    get('/api/app/v1/account/moderation', ({ userId }) => {
      // The filter has made a new array, so reversing it leaves the stored order alone.
      const own = appeals.appeals.filter((one) => one.userId === userId).reverse();
      return {
        notices: own.filter(({ result }) => result).map(noticeOf),
        reports: reports
          .filter((one) => one.userId === userId)
          .reverse()
          .map((one) => ({
            id: one.id,
            target_label: one.label,
            reason_label: one.reason,
            created_at: utcText(one.createdAt),
            status: 'open',
            result: '',
          })),
        appeals: own.map(listedAppeal),
        appeal_url: '/appeal',
      };
    }),
  ];
};
