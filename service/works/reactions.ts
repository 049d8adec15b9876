/*
 * Switches likes, favourites and follows on and off, and answers with the state after the change.
 * Likes and favourites share one pair of routes, as both are deeds stored on the work and differ
 * only in their kind and reply. Follows live in a separate list between two users. Replies are
 * computed after the change, so clients can show them without asking again.
 */
import {
  badRequest,
  type Call,
  get,
  type Json,
  notFound,
  openGet,
  post,
  type Route,
  remove,
} from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import type { WorkDesk } from './desk.ts';
import type { DeedKind, Work } from './work.ts';
import { deedOf } from './work-book.ts';

const likesOf = (work: Work, userId: number): Json => ({
  is_liked: deedOf(work, 'likes', userId) !== undefined,
  like_count: work.likes.length,
});

/**
 * Unlike the reply for likes, this one gives no count.
 */
const favoriteOf = (work: Work, userId: number): Json => ({
  is_favorite: deedOf(work, 'favorites', userId) !== undefined,
});

/** Likes, favourites and follows. Asking for the same again changes nothing. */
export const reactionRoutes = (desk: WorkDesk): Route[] => {
  const { works, follows, accounts } = desk;

  // `name` is the singular in the address and `kind` the list on the work, such as `like` and
  // `likes`.
  const switchRoutes = (name: string, kind: DeedKind, replyOf: (work: Work, userId: number) => Json) => {
    const path = `/api/image/:id/${name}`;
    return [
      post(path, ({ params, userId }) => {
        const work = works.get(params.id ?? '', userId);
        // Being able to open a work isn't enough: an owner's private work, for example, is refused
        // here until it is public.
        if (work.state !== 'public') throw badRequest('这张作品还没有公开。');
        works.do(work, kind, userId);
        return replyOf(work, userId);
      }),
      remove(path, ({ params, userId }) => {
        const found = works.find(params.id ?? '');
        // A like or favourite can still be withdrawn after the work was taken down, so such a work
        // is used as found. Any other goes through `get` with the user's id, and an unknown id
        // ends there too.
        const work = found?.state === 'taken_down' ? found : works.get(params.id ?? '', userId);
        works.undo(work, kind, userId);
        return replyOf(work, userId);
      }),
    ];
  };

  const followOf = (userId: number, followedId: number): Json => ({
    is_following: follows.isFollowing(userId, followedId),
    is_self: userId === followedId,
    follower_count: follows.followersOf(followedId).length,
  });
  // Resolves the id for reading and adding follows; a banned account looks as if it didn't exist.
  const followed = (call: Call): number => {
    const account = accounts.get(idOf(call));
    if (account.banned) throw notFound('用户不存在。');
    return account.id;
  };

  return [
    ...switchRoutes('like', 'likes', likesOf),
    ...switchRoutes('favorite', 'favorites', favoriteOf),

    openGet('/api/user/:id/follow', (call) => followOf(call.userId, followed(call))),
    post('/api/user/:id/follow', (call) => {
      const id = followed(call);
      if (id === call.userId) throw badRequest('不能关注自己。');
      follows.add(call.userId, id);
      return followOf(call.userId, id);
    }),
    remove('/api/user/:id/follow', (call) => {
      // Doesn't go through `followed`, so a follow of somebody who was banned since can still be
      // removed.
      follows.remove(call.userId, idOf(call));
      return followOf(call.userId, idOf(call));
    }),
    get('/api/app/v1/following', ({ userId }) => ({ following_count: follows.followedBy(userId).length })),
  ];
};
