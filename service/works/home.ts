/*
 * Gathers the start page's creators, notices and articles into one reply. The caller's id decides
 * the follow flags and whether notices appear, while the ranking of creators is the same for
 * everybody.
 */
import { Editorial } from '../articles/editorial.ts';
import { type Json, openGet, type Route } from '../core/area.ts';
import type { WorkDesk } from './desk.ts';

const month = 30 * 24 * 60 * 60_000;
const mostCreators = 4;
const worksOfCreator = 4;
const mostArticles = 4;

/** What the start page shows beside its works. */
export const homeRoutes = (desk: WorkDesk): Route[] => {
  const { works, accounts, follows } = desk;
  const editorial = new Editorial(desk.context);

  /** Those whose works were liked most in the last month. */
  const creators = (userId: number): Json[] => {
    // Owners enter the map even with 0 recent likes, so quiet makers can still fill the four
    // places.
    const likes = new Map<number, number>();
    for (const work of works.published) {
      // A like that is exactly 30 days old still counts.
      const recent = work.likes.filter(({ at }) => desk.now - at <= month).length;
      likes.set(work.ownerId, (likes.get(work.ownerId) ?? 0) + recent);
    }
    // The sort is stable: with 5, 9 and 5 likes, the 9 comes first and the two fives keep the
    // order in which their makers first appeared.
    const best = [...likes].sort(([, a], [, b]) => b - a).slice(0, mostCreators);
    return best.map(([ownerId]) => {
      const { displayName, avatarUrl } = accounts.get(ownerId);
      const made = works.madeBy(ownerId, 0).sort((a, b) => b.createdAt - a.createdAt);
      return {
        user_id: ownerId,
        display_name: displayName,
        avatar_url: avatarUrl,
        image_count: made.length,
        is_self: ownerId === userId,
        is_following: follows.isFollowing(userId, ownerId),
        works: desk.describe(made.slice(0, worksOfCreator), userId),
      };
    });
  };

  const notices = (userId: number): Json[] => {
    // Only an explicit false silences the notices. An id without an account yields undefined here
    // and still gets them.
    if (accounts.find(userId)?.preferences.notifications.announcements === false) return [];
    return editorial.notices.map(({ title, body, day }) => ({ title, time_label: day, body }));
  };

  return [
    openGet('/api/app/v1/home', ({ userId }) => ({
      creators: creators(userId),
      notices: notices(userId),
      articles: editorial.articles.slice(0, mostArticles).map((one) => editorial.describe(one)),
    })),
  ];
};
