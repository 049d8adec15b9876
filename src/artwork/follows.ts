import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient } from '../net/api-client.ts';
import { News } from '../state/news.ts';
import { perSession } from '../state/per-session.ts';
import type { FollowInfo } from './artwork-api.ts';
import { presentMoment, UserChanges } from './user-changes.ts';

/** Whether the signed-in user follows another one: one object for each, so that all follow buttons agree. */
export class Follow {
  readonly userId: number;
  readonly #isFollowing = signal<boolean | undefined>(undefined);
  /** `undefined` until a reply has told it. */
  readonly isFollowing: ReadonlySignal<boolean | undefined> = this.#isFollowing;
  readonly #isSelf = signal(false);
  readonly isSelf: ReadonlySignal<boolean> = this.#isSelf;
  readonly #followerCount = signal<number | undefined>(undefined);
  readonly followerCount: ReadonlySignal<number | undefined> = this.#followerCount;
  readonly changes = new UserChanges();

  constructor(userId: number) {
    this.userId = userId;
  }

  /** Takes over what a reply says; what it leaves out stays. */
  take({ isFollowing, isSelf, followerCount }: Partial<FollowInfo>): void {
    batch(() => {
      if (isFollowing !== undefined) this.#isFollowing.value = isFollowing;
      if (isSelf !== undefined) this.#isSelf.value = isSelf;
      if (followerCount !== undefined) this.#followerCount.value = followerCount;
    });
  }
}

const follows = perSession(() => new Map<number, Follow>(), { guestStays: true });

/** The `Follow` of another user, for the present session. */
export function followOf(api: ApiClient, userId: number): Follow {
  const held = follows(api);
  const follow = held.get(userId) ?? new Follow(userId);
  held.set(userId, follow);
  return follow;
}

/**
 * Call it before a request whose reply tells whom the user follows. The returned function takes over each
 * such record, unless somebody else has signed in, or the user has tapped "关注", since the request went out.
 */
export function hearingOfFollows(api: ApiClient) {
  const { session } = api.tokens;
  const askedAt = presentMoment();
  return (userId: number, info: Partial<FollowInfo>): Follow => {
    const follow = followOf(api, userId);
    if (!session.over.aborted && !follow.changes.isOlder(askedAt)) follow.take(info);
    return follow;
  };
}

const news = new News();

/** Tells that the user has followed or unfollowed somebody: lists of works by followed users load again. */
export const tellFollowsChanged = (): void => news.tell();
export const onFollowsChanged = (listener: () => void): (() => void) => news.listen(listener);
