import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { onFollowsChanged } from '../../artwork/follows.ts';
import { listPageOf } from '../../artwork/image-page.ts';
import { WorkList } from '../../artwork/work-list.ts';
import { onSignIn } from '../../state/on-sign-in.ts';
import { ContentApi } from '../content-api.ts';
import { anyWorks, type FeedQuery } from '../feed-query.ts';
import { ProfileApi } from '../profile-api.ts';

export const followingFeed: FeedQuery = { ...anyWorks, following: true };

/** The works of those whom the user follows. */
export class FollowingFeedState extends WorkList {
  readonly #followingCount = signal<number | undefined>(undefined);
  /** How many the user follows; nothing before the first load. */
  readonly followingCount: ReadonlySignal<number | undefined> = this.#followingCount;

  constructor(app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery' | 'isGuest'>) {
    super({
      fetch: async (_, cursor, signal) => {
        const page = new ContentApi(app.api).fetchImagePage(followingFeed, cursor, signal);
        if (cursor === undefined) {
          const [count] = await Promise.all([new ProfileApi(app.api).fetchFollowingCount(signal), page]);
          this.#followingCount.value = count;
        }
        return listPageOf(await page);
      },
      recover: (error) => app.handleApiErrorWithRecovery(error, { returnTo: '/following' }),
    });
    this.register(onFollowsChanged(() => this.#followChange()));
    this.register(onSignIn(app.isGuest, () => void this.load()));
  }

  /**
   * Loads again, but not when further pages have loaded: a user who has scrolled down would lose the place.
   */
  #followChange(): void {
    if ((this.items.peek()?.length ?? 0) <= followingFeed.limit) void this.load();
  }

  override load(): Promise<void> {
    return super.load(undefined);
  }
}
