import { batch } from '@preact/signals';
import { Work } from '../images/work.ts';
import type { ApiClient } from '../net/api-client.ts';
import type { JsonObject } from '../net/api-error.ts';
import { jsonIntOrNull, textOrEmpty } from '../net/json.ts';
import { oncePerSession } from './session-store.ts';
import { presentMoment, UserChanges } from './user-changes.ts';

interface Held {
  readonly work: Work;
  readonly changes: UserChanges;
  /** The session in which the service spoke of it last. */
  epoch: number;
}

/** When a request went out, and in which session. */
export interface Asked {
  readonly moment: number;
  readonly epoch: number;
}

/**
 * Every work that the app has heard of, once. A reply never undoes what the user did while it was on its way,
 * and a list's short record never erases what a detail has told.
 */
export class WorkStore {
  readonly #tokens: Pick<ApiClient['tokens'], 'epoch'>;
  readonly #held = new Map<string, Held>();

  constructor(tokens: Pick<ApiClient['tokens'], 'epoch'>) {
    this.#tokens = tokens;
  }

  /** To be noted before a request whose reply holds works. */
  get asking(): Asked {
    return { moment: presentMoment(), epoch: this.#tokens.epoch };
  }

  /**
   * Takes a work over from a reply, and gives the one object that stands for it. A detail knows a work's tags
   * and settings better than its likes: those of the list stay.
   */
  put(json: JsonObject, { moment, epoch }: Asked, { isDetail = false } = {}): Work {
    const id = textOrEmpty(json.image_id);
    const known = this.#held.get(id);
    // What a guest was told says nothing of the user who has signed in since.
    if (known && known.epoch > epoch) return known.work;
    const held = known ?? { work: new Work(id), changes: new UserChanges(), epoch };
    // An empty id names no work that another list could mean.
    if (id) this.#held.set(id, held);
    const { work } = held;
    const before = work.json.peek();
    const isFresh = known?.epoch !== epoch;
    held.epoch = epoch;
    batch(() => {
      work.take(isFresh ? json : { ...before, ...json });
      if (held.changes.isOlder(moment)) return;
      if (isFresh || 'is_favorite' in json) work.react({ favorite: json.is_favorite === true });
      if (isDetail && !isFresh && 'is_liked' in before) return;
      work.react({ liked: json.is_liked === true, likeCount: jsonIntOrNull(json.like_count) ?? 0 });
    });
    return work;
  }

  /** Runs a change of a work's reactions. Until it has ended, and for older replies, its result counts. */
  changing<T>(work: Work, change: () => Promise<T>): Promise<T> {
    const held = this.#held.get(work.imageId);
    return held ? held.changes.run(change) : change();
  }
}

/** The works of the present session. */
export const worksOf = oncePerSession((api) => new WorkStore(api.tokens));
