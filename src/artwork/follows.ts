import { batch, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient } from '../net/api-client.ts';
import { News } from '../state/news.ts';
import { perSession } from '../state/per-session.ts';
import type { FollowInfo } from './artwork-api.ts';
import { presentMoment, UserChanges } from './user-changes.ts';

/** Another user, as far as following goes: one object for each, so that all their buttons agree. */
export class Follow {
  readonly userId: number;
  readonly #isFollowing = signal<boolean | undefined>(undefined);
  /** Nothing while the service has not said it. */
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

/** How the user of the present session stands to that one. */
export function followOf(api: ApiClient, userId: number): Follow {
  const held = follows(api);
  const follow = held.get(userId) ?? new Follow(userId);
  held.set(userId, follow);
  return follow;
}

/**
 * To be called before a request whose reply tells how the user stands to others. The function takes over what it
 * says, unless somebody else has signed in or the user has changed it since the question went out.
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

/** The user has followed or left somebody: the works of those they follow are others now. */
export const tellFollowsChanged = (): void => news.tell();
export const onFollowsChanged = (listener: () => void): (() => void) => news.listen(listener);
