import { dayText } from '../billing/day-text.ts';
import { libraryGraceDays, limits, Members } from '../billing/members.ts';
import { badRequest, get, type Json, post, Refusal, type Route } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { nextMoment } from '../core/moments.ts';
import type { WorkDesk } from './desk.ts';
import type { Work } from './work.ts';
import { worksKept } from './work-lists.ts';

const day = 24 * 60 * 60_000;

const bytesPerGb = 1024 ** 3;
/** How many bytes a camera's file takes for each pixel. */
const bytesPerPixel = 0.5;

const bytesOf = (works: readonly Work[]): number =>
  works.reduce((sum, { picture }) => sum + picture.width * picture.height * bytesPerPixel, 0);

/** The private libraries of members. */
export class Library {
  readonly #desk: WorkDesk;
  readonly #members: Members;

  constructor(desk: WorkDesk) {
    this.#desk = desk;
    this.#members = new Members(desk.context);
  }

  /** When the user's library is deleted, unless they become a member again; nothing for members. */
  #purgeDueAt(userId: number): number | undefined {
    const until = this.#members.until(userId) ?? 0;
    return this.#members.isMember(userId) ? undefined : until + libraryGraceDays * day;
  }

  #isOver(userId: number): boolean {
    return (this.#purgeDueAt(userId) ?? Infinity) <= this.#desk.now;
  }

  /** For each user: how many works were deleted, and when the membership had ended. */
  get #deleted(): Record<string, { readonly until: number; readonly count: number }> {
    return this.#desk.context.store.section('deleted-libraries', () => ({}));
  }

  /** Deletes the libraries whose time is over. */
  sweep(): void {
    const { works, context } = this.#desk;
    const over = works.all.filter(({ ownerId, state }) => state === 'private' && this.#isOver(ownerId));
    for (const work of over) {
      const until = this.#members.until(work.ownerId) ?? 0;
      const before = this.#deleted[work.ownerId];
      const count = before?.until === until ? before.count : 0;
      this.#deleted[work.ownerId] = { until, count: count + 1 };
      works.remove(work);
    }
    if (over.length > 0) context.store.saveSoon();
  }

  forget(hasLeft: HasLeft): void {
    dropUsers(this.#deleted, hasLeft);
  }

  /** What happened to the library of a former member; empty for users who never had one. */
  #endOf(userId: number): string {
    const until = this.#members.until(userId);
    if (until === undefined) return '';
    const { until: then, count } = this.#deleted[userId] ?? {};
    const ended = `高级会员已于${dayText(until, this.#desk.now)}到期`;
    return then === until ? `${ended}，私人图库里的 ${count} 张作品已删除` : ended;
  }

  /** The works of somebody who is, or was until lately, a member. All others have no library. */
  of(userId: number): Work[] {
    if (!this.#isOver(userId)) return this.#desk.works.keptBy(userId);
    const details = { library_ended: this.#endOf(userId) };
    throw new Refusal(403, 'membership_required', '私人图库是高级会员功能。', details);
  }

  statusOf(userId: number): Json {
    const kept = this.of(userId);
    const dueAt = this.#purgeDueAt(userId);
    const used = bytesOf(kept) / bytesPerGb;
    const limit = limits.member.libraryGb;
    return {
      state: dueAt === undefined ? 'active' : 'expired',
      count: kept.length,
      percent: (used / limit) * 100,
      used_text: used.toFixed(2),
      limit_text: String(limit),
      can_upload: dueAt === undefined && used < limit,
      ...(dueAt !== undefined && { purge_due_at: Math.floor(dueAt / 1000) }),
    };
  }

  /** Refuses an upload to a library that is full, or whose owner is no longer a member. */
  admit(userId: number): void {
    if (this.statusOf(userId).can_upload !== true)
      throw new Refusal(403, 'library_closed', '会员已到期或私人图库已满，不能再上传。');
  }

  /**
   * Publishes all of these works; none if one is not the user's own. Those that are public already stay as
   * they are.
   */
  release(ids: readonly string[], userId: number): void {
    this.of(userId);
    const { works, context } = this.#desk;
    const released = [...new Set(ids)]
      .map((id) => works.own(id, userId))
      .filter(({ state }) => state === 'private');
    for (const work of released.sort((a, b) => a.createdAt - b.createdAt)) {
      work.state = 'public';
      work.createdAt = nextMoment(context);
    }
  }
}

export const libraryRoutes = (desk: WorkDesk, library: Library): Route[] => [
  get('/api/library', ({ query, userId }) => ({
    status: library.statusOf(userId),
    ...desk.page(query, userId, worksKept(desk, userId, query.get('sort'))),
  })),

  post('/api/library/release', ({ body, userId }) => {
    const ids = body.image_ids;
    if (!Array.isArray(ids) || ids.length === 0) throw badRequest('请选择图片。');
    library.release(ids.map(String), userId);
    return { review_message: '' };
  }),
];
