/*
 * Keeps follow relations as one flat list in the store section `follows`, with sample follows as
 * its starting content. Lookups filter that list, while additions, removals and the clearing out
 * of leavers change it in place.
 */
import { AccountBook } from '../accounts/account-book.ts';
import type { ServiceContext } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';
import { dropFrom } from '../core/lists.ts';
import { nextMoment } from '../core/moments.ts';
import { sampleFollows } from './sample-works.ts';

export interface Follow {
  readonly userId: number;
  readonly followedId: number;
  readonly at: number;
}

/** Who follows whom. */
export class Follows {
  readonly #context: ServiceContext;
  readonly #accounts: AccountBook;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#accounts = new AccountBook(context);
  }

  /**
   * Callers push to and splice this array directly, so it has to be the stored list itself and not
   * a copy.
   */
  get #all(): Follow[] {
    const { store, now } = this.#context;
    return store.section('follows', () => sampleFollows(this.#accounts.all, now().getTime()));
  }

  forget(hasLeft: HasLeft): void {
    dropFrom(this.#all, ({ userId, followedId }) => hasLeft(userId) || hasLeft(followedId));
  }

  /** Those whom the user follows. */
  followedBy(userId: number): Follow[] {
    return this.#all.filter((one) => one.userId === userId);
  }

  followersOf(userId: number): Follow[] {
    return this.#all.filter((one) => one.followedId === userId);
  }

  isFollowing(userId: number, followedId: number): boolean {
    return this.followedBy(userId).some((one) => one.followedId === followedId);
  }

  /**
   * Following somebody twice keeps the first record and its `at`.
   */
  add(userId: number, followedId: number): void {
    if (this.isFollowing(userId, followedId)) return;
    this.#all.push({ userId, followedId, at: nextMoment(this.#context) });
  }

  remove(userId: number, followedId: number): void {
    const all = this.#all;
    const place = all.findIndex((one) => one.userId === userId && one.followedId === followedId);
    // `findIndex` gives -1 when there is no such follow, and `splice(-1, 1)` would delete the last
    // record in the list.
    if (place >= 0) all.splice(place, 1);
  }
}
