import type { AppScope } from '../app-scope.ts';
import { ApiError } from '../net/api-error.ts';
import type { GuestAction } from '../net/guest-prompts.ts';
import { News } from '../state/news.ts';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import { ArtworkApi } from './artwork-api.ts';
import { type Follow, tellFollowsChanged } from './follows.ts';
import type { Work } from './work.ts';
import { worksOf } from './work-store.ts';

export type ReactionApp = Pick<AppScope, 'api' | 'requireSignedIn' | 'handleApiErrorWithRecovery'>;

interface Toggle {
  readonly action: GuestAction;
  /** The path of the screen on which it happens. */
  readonly returnTo?: string;
  /** Shows the new state at once, and returns its undo. */
  readonly show: () => () => void;
  /** Sends the change, and shows the state that the reply tells. */
  readonly send: () => Promise<void>;
}

const running = new WeakMap<object, Set<GuestAction>>();

/**
 * Likes, favourites or follows: one request at a time for each work or user, and taps meanwhile are ignored.
 * A refused change is undone with a message, except when somebody else has signed in since. True once the
 * service has made it.
 */
async function toggle(app: ReactionApp, target: object, change: Toggle): Promise<boolean> {
  const mine = running.get(target) ?? new Set();
  running.set(target, mine);
  if (mine.has(change.action)) return false;
  mine.add(change.action);
  let undo = () => {};
  let { session } = app.api.tokens;
  try {
    if (!(await app.requireSignedIn(change.action))) return false;
    session = app.api.tokens.session;
    // Only after the sign-in: what a guest is shown is not the user's own state.
    undo = change.show();
    await change.send();
    return true;
  } catch (error) {
    undo();
    if (!(error instanceof ApiError)) throw error;
    if (session.over.aborted) return false;
    const { returnTo } = change;
    if (!(await app.handleApiErrorWithRecovery(error, { returnTo }))) showSnackMessage(error.message);
    return false;
  } finally {
    mine.delete(change.action);
  }
}

/**
 * The tap decides between like and unlike before a guest signs in: who liked the work already keeps the like.
 */
export async function toggleLike(app: ReactionApp, work: Work, returnTo?: string): Promise<void> {
  const liked = !work.liked.peek();
  await toggle(app, work, {
    action: 'like',
    returnTo,
    show: () => {
      const { favorite: _, ...before } = work.reactions;
      const change = Number(liked) - Number(before.liked);
      work.react({ liked, likeCount: Math.max(0, before.likeCount + change) });
      return () => work.react(before);
    },
    send: () =>
      worksOf(app.api).changing(work, async () => {
        work.react(await new ArtworkApi(app.api).setLike(work.imageId, liked));
      }),
  });
}

export async function toggleFavorite(app: ReactionApp, work: Work, returnTo?: string): Promise<void> {
  await setFavorite(app, work, !work.favorite.peek(), returnTo);
}

const favorites = new News<Work>();

/** Hears of each work that the user has added to their favourites or removed from them. */
export const onFavoriteChanged = (listener: (work: Work) => void): (() => void) => favorites.listen(listener);

/** True once the service has saved it. */
export function setFavorite(
  app: ReactionApp,
  work: Work,
  favorite: boolean,
  returnTo?: string,
): Promise<boolean> {
  return toggle(app, work, {
    action: 'favorite',
    returnTo,
    show: () => {
      const before = work.favorite.peek();
      work.react({ favorite });
      return () => work.react({ favorite: before });
    },
    send: () =>
      worksOf(app.api).changing(work, async () => {
        work.react({ favorite: await new ArtworkApi(app.api).setFavorite(work.imageId, favorite) });
        favorites.tell(work);
      }),
  });
}

export async function toggleFollow(app: ReactionApp, follow: Follow, returnTo?: string): Promise<void> {
  const isFollowing = !follow.isFollowing.peek();
  await toggle(app, follow, {
    action: 'follow',
    returnTo,
    show: () => {
      const before = {
        isFollowing: follow.isFollowing.peek() === true,
        followerCount: follow.followerCount.peek(),
      };
      const change = Number(isFollowing) - Number(before.isFollowing);
      const { followerCount: count } = before;
      follow.take({ isFollowing, followerCount: count === undefined ? count : Math.max(0, count + change) });
      return () => follow.take(before);
    },
    send: () =>
      follow.changes.run(async () => {
        follow.take(await new ArtworkApi(app.api).setFollow(follow.userId, isFollowing));
        tellFollowsChanged();
      }),
  });
}
