import type { WorkDesk } from './desk.ts';
import { rankedWorks } from './ranking.ts';
import type { WorkList } from './work-pages.ts';
import { inOrder, searchFilter } from './work-search.ts';

/** Parameters that differ between requests for the same list. */
const passing = ['cursor', 'limit', 'count', 'lang', 'context'];

const nameOf = (query: URLSearchParams): string =>
  new URLSearchParams([...query].filter(([key]) => !passing.includes(key)).sort()).toString();

/** The works that a search with these parameters finds. */
export function foundWorks(
  { works, context, accounts }: WorkDesk,
  given: URLSearchParams,
  userId: number,
): WorkList {
  const query = new URLSearchParams(given);
  // Guests can only have the newest works first; any other order becomes the random one.
  if (!userId && query.get('sort') !== 'time') query.set('sort', 'random');
  const found = works.published.filter(searchFilter(context, accounts, query, userId));
  return {
    name: `search ${userId} ${nameOf(query)}`,
    place: (askedAt) => inOrder(found, query, askedAt),
  };
}

/** The works of the users whom this one follows, the newest first. */
export function followedWorks({ works, follows }: WorkDesk, userId: number): WorkList {
  const followed = new Set(follows.followedBy(userId).map(({ followedId }) => followedId));
  const made = works.published.filter(({ ownerId }) => followed.has(ownerId));
  return { name: `following ${userId}`, place: () => made.map((work) => [-work.createdAt, work]) };
}

export const worksBy = ({ works }: WorkDesk, ownerId: number, userId: number): WorkList => ({
  name: `works ${ownerId} ${userId}`,
  place: () => works.madeBy(ownerId, userId).map((work) => [-work.createdAt, work]),
});

/** The user's own library, the newest works first or last. */
export const worksKept = ({ works }: WorkDesk, userId: number, sort: string | null): WorkList => {
  const way = sort === 'oldest' ? 1 : -1;
  return {
    name: `library ${userId} ${way}`,
    place: () => works.keptBy(userId).map((work) => [way * work.createdAt, work]),
  };
};

/** A user's favourites or viewed works, the latest first. */
export const worksDone = ({ works }: WorkDesk, ownerId: number, kind: 'favorites' | 'views'): WorkList => ({
  name: `${kind} ${ownerId}`,
  place: () => works.doneBy(ownerId, kind).map(({ work, at }) => [-at, work]),
});

/**
 * The list from which a client has opened a work, by the parameters that it sends; nothing without a list.
 */
export function listOf(desk: WorkDesk, query: URLSearchParams, userId: number): WorkList | undefined {
  switch (query.get('context')) {
    case 'search':
      return query.get('feed') === 'following'
        ? followedWorks(desk, userId)
        : foundWorks(desk, query, userId);
    case 'ranking':
      return rankedWorks(desk, query.get('mode') ?? '', userId);
    case 'library':
      return worksKept(desk, userId, query.get('sort'));
    case 'works':
      return worksBy(desk, userId, userId);
    case 'profile':
      return worksBy(desk, Number(query.get('uid')), userId);
    case 'favorites':
      return worksDone(desk, userId, 'favorites');
    case 'history':
      return worksDone(desk, userId, 'views');
    default:
      return undefined;
  }
}
