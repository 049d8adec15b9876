/*
 * Ranks published works by the likes they got within a board's period. `rank` computes the order
 * from the current likes on each call; the route remembers that order on the desk under a name
 * made of mode and user, and adds the scores to the described works.
 */
import { badRequest, type Json, openGet, type Route } from '../core/area.ts';
import type { WorkDesk } from './desk.ts';
import type { Work } from './work.ts';
import type { WorkList } from './work-pages.ts';

const day = 24 * 60 * 60_000;
const most = 60;

/**
 * Ages are measured back from the desk's `now`, and an age equal to the limit still counts. A
 * limit left out becomes `Infinity`, which excludes nothing.
 */
interface Board {
  /** The greatest age of likes that count, in milliseconds. */
  readonly likesWithin: number;
  /** The greatest age of works on the board. */
  readonly worksWithin?: number;
  /** How long ago the makers may have joined. */
  readonly makersWithin?: number;
}

/**
 * A work of ten days with three likes from yesterday scores 3 on `likes_week`, but is missing from
 * `likes_new_work`, where the work itself may be at most seven days old.
 */
const boards: Readonly<Record<string, Board>> = {
  likes_new_work: { likesWithin: 7 * day, worksWithin: 7 * day },
  likes_day: { likesWithin: day },
  likes_week: { likesWithin: 7 * day },
  likes_month: { likesWithin: 30 * day },
  likes_newcomer: { likesWithin: 30 * day, makersWithin: 30 * day },
};

/** The works of a board with the likes that brought them there, the most liked first. */
export function rank({ works, accounts, now }: WorkDesk, mode: string): { work: Work; score: number }[] {
  // The mode comes from the query. A plain lookup would also find inherited names such as
  // `toString`, which are no boards.
  const board = Object.hasOwn(boards, mode) ? boards[mode] : undefined;
  if (!board) throw badRequest('没有这个榜单。');
  const { likesWithin, worksWithin = Infinity, makersWithin = Infinity } = board;
  // Works without a like in the period drop out, so a board may have fewer than 60 entries or
  // none. Equal scores put the newer work first.
  return works.published
    .filter(({ createdAt }) => now - createdAt <= worksWithin)
    .filter(({ ownerId }) => now - accounts.get(ownerId).createdAt <= makersWithin)
    .map((work) => ({ work, score: work.likes.filter(({ at }) => now - at <= likesWithin).length }))
    .filter(({ score }) => score > 0)
    .sort((a, b) => b.score - a.score || b.work.createdAt - a.work.createdAt)
    .slice(0, most);
}

export const rankedWorks = (desk: WorkDesk, mode: string, userId: number): WorkList => ({
  name: `ranking ${mode} ${userId}`,
  place: () => rank(desk, mode).map(({ work }, index) => [index, work]),
});

export const rankingRoutes = (desk: WorkDesk): Route[] => [
  openGet('/api/ranking', ({ query, userId }) => {
    const mode = query.get('mode') ?? '';
    const ranked = rank(desk, mode);
    const works = ranked.map(({ work }) => work);
    desk.remember(rankedWorks(desk, mode, userId), works);
    // Scores are matched by position, so this relies on `describe` returning one item for each
    // work in the order given.
    const scored = (item: Json, index: number) => ({ ...item, rank_score: ranked[index]?.score });
    return { items: desk.describe(works, userId).map(scored) };
  }),
];
