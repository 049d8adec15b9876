/*
 * Lets users see and change their own handle, and shows the public part of an account by its id. A
 * change has to pass three checks, on form, waiting time and uniqueness, before anything is
 * written. Both handle routes answer with the same status, so the app learns the next possible
 * date right after a change.
 */
import { badRequest, get, notFound, openGet, put, Refusal, type Route } from '../core/area.ts';
import { trimmed } from '../core/values.ts';
import type { Account } from './account.ts';
import type { AccountDesk } from './desk.ts';

/** A handle may change once a month. */
function nextHandleChange(account: Account): Date {
  const next = new Date(account.handleChangedAt);
  // A day that the next month lacks runs over into the one after: 31 January gives 3 March, or 2
  // March in a leap year.
  next.setMonth(next.getMonth() + 1);
  return next;
}

function handleStatus(account: Account, now: number) {
  const next = nextHandleChange(account);
  const canChange = account.handleChangedAt === 0 || next.getTime() <= now;
  return {
    uid: account.id,
    handle: account.handle,
    can_change: canChange,
    next_change_at: canChange ? null : next.toISOString(),
  };
}

function changeHandle(desk: AccountDesk, account: Account, handle: string): void {
  if (!/^[A-Za-z0-9]{6,20}$/.test(handle)) {
    throw badRequest('识别码需要 6–20 位英文字母或数字。', 'handle_invalid');
  }
  const status = handleStatus(account, desk.now);
  if (!status.can_change) {
    throw new Refusal(409, 'handle_too_soon', '识别码每个月只能改一次。', {
      next_change_at: status.next_change_at,
    });
  }
  if (!desk.book.isHandleFree(handle, account)) {
    throw new Refusal(409, 'handle_taken', '这个识别码已被使用，请换一个。');
  }
  // The old handle joins the list in lower case, and the new one leaves it if the user takes a
  // former handle back. Changing only the case, from Linxia to linxia, therefore adds nothing.
  account.formerHandles = [...account.formerHandles, account.handle.toLowerCase()].filter(
    (one) => one !== handle.toLowerCase(),
  );
  account.handle = handle;
  account.handleChangedAt = desk.now;
  desk.works.renewMarks(account);
}

export const profileRoutes = (desk: AccountDesk): Route[] => [
  get('/api/user/handle', (call) => handleStatus(desk.of(call), desk.now)),

  put('/api/user/handle', (call) => {
    const account = desk.of(call);
    changeHandle(desk, account, trimmed(call.body.handle));
    return handleStatus(account, desk.now);
  }),

  openGet('/api/profile/:id', ({ params }) => {
    const account = desk.book.find(Number(params.id));
    // From outside, a banned account looks the same as one that doesn't exist.
    if (!account || account.banned) throw notFound('用户不存在。');
    return {
      user: {
        user_id: account.id,
        display_name: account.displayName,
        username: account.handle,
        avatar_url: account.avatarUrl,
      },
    };
  }),
];
