/*
 * Lets users appeal against a ban, a restriction or a picture that was taken down, and shows them
 * the state of their appeals. A caller is either signed in or holds an appeal token, which the
 * login here gives to banned accounts alone. Both the page and the submission derive what can be
 * appealed against from the account's present state. Appeals and tokens share one section of the
 * store, from which those of leavers are dropped.
 */
import { badRequest, type Call, type Json, openGet, openPost, Refusal, type Route } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';
import { addNewest, dropFrom } from '../core/lists.ts';
import { isLonger, textOf, trimmed } from '../core/values.ts';
import type { WorkBook } from '../works/work-book.ts';
import type { Account } from './account.ts';
import type { AccountDesk } from './desk.ts';
import { hashOf, newToken } from './sessions.ts';
import { confirmed } from './sign-in.ts';

export interface Appeal {
  readonly id: number;
  readonly userId: number;
  readonly kind: string;
  readonly targetId: string;
  readonly statement: string;
  readonly attachment: string;
  readonly createdAt: number;
  /** How it was decided; empty until then. */
  readonly result: string;
  readonly note: string;
}

interface Token {
  /**
   * Only the hash is stored; the token itself goes to the caller once, in the reply to the login.
   */
  readonly hash: string;
  readonly userId: number;
  readonly until: number;
}

const replyDays = 3;
/** Of one user. */
const mostTokens = 10;
const longestStatement = 1000;
const longestAttachment = 300;
const hour = 60 * 60_000;

const kindLabels: Record<string, string> = {
  ban: '账号被停用',
  restriction: '功能被限制',
  takedown: '图片被下架',
};

/** "2026-11-14 02:00", as the pages show times of the service. */
export const utcText = (time: number): string => new Date(time).toISOString().slice(0, 16).replace('T', ' ');

/** The day by which an answer is due; weekends don't count. */
function replyBy(from: number): string {
  const due = new Date(from);
  // Counts down only on working days. From a Friday, Saturday and Sunday leave the count at 3,
  // then Monday, Tuesday and Wednesday bring it to 0, so Wednesday is the due day.
  for (let left = replyDays; left > 0; ) {
    due.setUTCDate(due.getUTCDate() + 1);
    // Sunday is 0 and Saturday is 6, the two days that 6 divides without remainder. Days are those
    // of UTC, whatever the server's time zone.
    if (due.getUTCDay() % 6 !== 0) left--;
  }
  return due.toISOString().slice(0, 10);
}

export const appealStore = ({ context, now }: AccountDesk) =>
  context.store.section('appeals', () => {
    const decided: Appeal = {
      id: 301,
      userId: 1005,
      kind: 'takedown',
      targetId: '202609190004',
      statement: '作品是本人拍摄，可以提供原图。',
      attachment: '',
      createdAt: now - 20 * 24 * hour,
      result: '已恢复',
      note: '核对原图后确认是本人作品。',
    };
    return { tokens: [] as Token[], appeals: [decided] };
  });

export function forgetAppeals(desk: AccountDesk, hasLeft: HasLeft): void {
  const { tokens, appeals } = appealStore(desk);
  // Tokens and appeals both carry a userId, so one test serves both lists.
  for (const list of [tokens, appeals]) dropFrom<Token | Appeal>(list, ({ userId }) => hasLeft(userId));
}

export const listedAppeal = (appeal: Appeal): Json => ({
  id: appeal.id,
  kind: appeal.kind,
  kind_label: kindLabels[appeal.kind],
  target_id: appeal.targetId,
  created_at: utcText(appeal.createdAt),
  status: appeal.result ? 'done' : 'open',
  result: appeal.result,
  note: appeal.note,
  reply_by: replyBy(appeal.createdAt),
});

/** What can be appealed against, by kind. */
function targetsOf(account: Account, works: WorkBook, now: number) {
  // The keys have to match those of kindLabels, as the status page takes its labels from there and
  // a submission looks up its kind here. Restrictions that have run out are left out; one without
  // an end stays.
  return {
    ban: account.banned ? [{ id: '', label: '' }] : [],
    restriction: account.restrictions
      .filter(({ expiresAt }) => expiresAt === null || expiresAt > now)
      .map(({ eventId, label }) => ({ id: String(eventId), label })),
    takedown: works.all
      .filter((work) => work.ownerId === account.id && work.state === 'taken_down')
      .map(({ id, title }) => ({ id, label: title })),
  };
}

export const appealRoutes = (desk: AccountDesk): Route[] => {
  const store = appealStore(desk);
  const tokenOf = ({ headers }: Call) => headers['x-tavlo-appeal-token'] ?? '';

  /** A signed-in caller, or one who has signed in to appeal alone. */
  const whoAppeals = (call: Call) => {
    // A signed-in session takes precedence, and a token sent along with it isn't looked at.
    if (call.userId) return { account: desk.of(call), appealOnly: false };
    const hash = hashOf(tokenOf(call));
    // A token stops working at its end time even while it is still in the list, since old ones are
    // removed only at the next login.
    const token = store.tokens.find((one) => one.hash === hash && one.until > desk.now);
    const account = token && desk.book.find(token.userId);
    if (account) return { account, appealOnly: true };
    throw new Refusal(401, 'appeal_login_required', '请先登录申诉页。', { reply_days: replyDays });
  };

  const status = (call: Call): Json => {
    const { account, appealOnly } = whoAppeals(call);
    const targets = targetsOf(account, desk.works, desk.now);
    // The filter makes a new array, so reversing it puts the newest first without turning the
    // stored list around.
    const own = store.appeals.filter((one) => one.userId === account.id).reverse();
    return {
      identity: { banned: account.banned, appeal_only: appealOnly },
      kinds: Object.entries(targets)
        .filter(([, list]) => list.length > 0)
        .map(([value]) => ({ value, label: kindLabels[value] })),
      restrictions: account.restrictions
        .filter(({ eventId }) => targets.restriction.some(({ id }) => id === String(eventId)))
        .map(({ eventId, label, expiresAt }) => ({
          event_id: eventId,
          label,
          expires_at: expiresAt === null ? null : utcText(expiresAt),
        })),
      images: targets.takedown.map(({ id, label }) => ({ image_id: id, label })),
      appeals: own.map(listedAppeal),
      notices: own.filter(({ result }) => result).map(noticeOf),
      reply_days: replyDays,
      statement_max: longestStatement,
      attachment_max: longestAttachment,
    };
  };

  const submit = (call: Call): Json => {
    const { account } = whoAppeals(call);
    const kind = trimmed(call.body.kind);
    const targetId = trimmed(call.body.target_id);
    // Searching the entries instead of indexing by the caller's text finds only the object's own
    // kinds; a word such as "constructor" gives nothing.
    const targets = Object.entries(targetsOf(account, desk.works, desk.now)).find(
      ([name]) => name === kind,
    )?.[1];
    // Refuses an unknown kind as well as a target that isn't this account's, so only what the
    // status page offers can be appealed against.
    if (!targets?.some(({ id }) => id === targetId)) throw badRequest('请选择申诉对象。');
    // Only an undecided appeal about the same target stands in the way; after a decision the user
    // may appeal again.
    const isOpen = (one: Appeal) => one.userId === account.id && one.kind === kind && !one.result;
    if (store.appeals.some((one) => isOpen(one) && one.targetId === targetId)) {
      throw new Refusal(409, 'appeal_open', '这个申诉正在处理，请等待答复。');
    }
    const statement = trimmed(call.body.statement);
    const attachment = trimmed(call.body.attachment_url);
    if (!isLonger(statement, 4)) throw badRequest('请写清申诉理由，至少 5 个字。');
    if (isLonger(statement, longestStatement)) throw badRequest(`申诉说明最多 ${longestStatement} 个字。`);
    // The link is optional. If given, it has to start with http or https, contain no white space
    // and keep to the length limit.
    if (attachment && (!/^https?:\/\/\S+$/.test(attachment) || attachment.length > longestAttachment)) {
      throw badRequest('附件链接不正确。');
    }
    // Numbers go on from the highest one present: after 301 comes 302. The 300 gives an empty list
    // a starting point, where Math.max alone would return -Infinity.
    const id = Math.max(300, ...store.appeals.map((one) => one.id)) + 1;
    store.appeals.push({
      id,
      userId: account.id,
      kind,
      targetId,
      statement,
      attachment,
      createdAt: desk.now,
      result: '',
      note: '',
    });
    return { message: `申诉已提交，我们会在 ${replyDays} 个工作日内答复。` };
  };

  return [
    openGet('/api/app/v1/appeals', status),
    openPost('/api/app/v1/appeals', submit),

    openPost('/api/app/v1/appeals/login', async ({ body }) => {
      const name = trimmed(body.email);
      // The handle is tried only if no account has this sign-in name.
      const named = desk.book.bySignInName(name, textOf(body.dial_code)) ?? desk.book.byHandle(name);
      const account = await confirmed(named, textOf(body.password), 'wrongAtAppeals', desk.now);
      // Comes after the password check, so a caller who fails that isn't told whether the account
      // is banned.
      if (!account.banned) throw badRequest('账号状态正常，请正常登录后再申诉。');
      const token = newToken();
      const fresh = { hash: hashOf(token), userId: account.id, until: desk.now + hour };
      // Clears out expired tokens of all users. This replaces the array, so other code has to read
      // store.tokens afresh and not hold on to an earlier list.
      store.tokens = store.tokens.filter((one) => one.until > desk.now);
      addNewest(store.tokens, fresh, mostTokens, ({ userId }) => userId === account.id);
      return { appeal_token: token };
    }),

    openPost('/api/app/v1/appeals/logout', (call) => {
      const hash = hashOf(tokenOf(call));
      // A token that isn't in the list changes nothing, and the reply is the same.
      store.tokens = store.tokens.filter((one) => one.hash !== hash);
      return {};
    }),
  ];
};

/** Tells the result of an appeal. */
export const noticeOf = (appeal: Appeal): Json => ({
  title: '申诉结果',
  created_at: utcText(appeal.createdAt + 2 * 24 * hour),
  message: `你对“${kindLabels[appeal.kind]}”的申诉：${appeal.result}。${appeal.note}`,
});
