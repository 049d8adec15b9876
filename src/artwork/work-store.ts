import { batch } from '@preact/signals';
import type { ApiClient } from '../net/api-client.ts';
import { ApiError } from '../net/api-error.ts';
import type { Session } from '../net/session.ts';
import { perSession } from '../state/per-session.ts';
import { asJsonMap, type JsonObject, jsonIntOrNull, textOrEmpty } from '../values/json.ts';
import { presentMoment, UserChanges } from './user-changes.ts';
import { Work } from './work.ts';

interface Held {
  readonly work: Work;
  readonly changes: UserChanges;
  /** When the owner has last edited each field. */
  readonly editedAt: Map<string, number>;
  /** When the request for the newest detail went out. */
  detailAskedAt: number;
  /** The user's rights to the work, from the reply with its details. */
  rights: JsonObject;
  /** The session of the last reply about the work; nothing before the first one. */
  session?: Session;
  /**
   * The session whose reply has told likes and favourites; `undefined` also when the reply to a change was
   * lost.
   */
  reactionsSession?: Session;
}

/** When a request went out, and in which session. */
export interface Asked {
  readonly moment: number;
  readonly session: Session;
}

/**
 * Each work that the app has heard of, once. A reply never undoes what the user did while it was on its way.
 * A detail is complete: a field that it leaves out is gone. A list's short record never erases what a detail
 * has told.
 */
export class WorkStore {
  readonly #tokens: Pick<ApiClient['tokens'], 'session'>;
  readonly #held = new Map<string, Held>();

  constructor(tokens: Pick<ApiClient['tokens'], 'session'>) {
    this.#tokens = tokens;
  }

  /** Take this before a request whose reply holds works, and hand it to `put`. */
  get asking(): Asked {
    return { moment: presentMoment(), session: this.#tokens.session };
  }

  /** The work of a link, about which nothing else may be known yet. */
  ofId(imageId: string): Work {
    return this.#hold(imageId).work;
  }

  /** False for the works of a session that is over. */
  has(work: Work): boolean {
    return this.#held.get(work.imageId)?.work === work;
  }

  #hold(imageId: string): Held {
    const held = this.#held.get(imageId) ?? {
      work: new Work(imageId),
      changes: new UserChanges(),
      editedAt: new Map(),
      detailAskedAt: 0,
      rights: {},
    };
    // Records without an id are not kept: they can't be told apart.
    if (imageId) this.#held.set(imageId, held);
    return held;
  }

  /**
   * Takes a work over from a reply, and gives the one object that stands for it. A detail knows a work's tags
   * and settings better than its likes: those of the list stay.
   */
  put(json: JsonObject, { moment, session }: Asked, { isDetail = false } = {}): Work {
    const held = this.#hold(textOrEmpty(json.image_id));
    const { work } = held;
    // Replies for a guest don't count for the user who has signed in since.
    if (held.session && held.session !== session && session.over.aborted) return work;
    batch(() => {
      work.reappear(moment);
      if (held.session !== session) {
        work.take({});
        held.rights = {};
        held.detailAskedAt = 0;
      }
      held.session = session;
      // Replies may arrive in another order than their requests went out.
      if (moment >= held.detailAskedAt) {
        const known = work.json.peek();
        const edited = Object.entries(known).filter(([key]) => (held.editedAt.get(key) ?? 0) > moment);
        const told = { ...json, ...Object.fromEntries(edited) };
        if (isDetail) {
          held.detailAskedAt = moment;
          held.rights = allowedOf(asJsonMap(json.capabilities));
          work.take(told);
        } else {
          const all: JsonObject = { ...known, ...told };
          work.take({ ...all, capabilities: { ...asJsonMap(all.capabilities), ...held.rights } });
        }
      }
      if (held.changes.isOlder(moment)) return;
      const isNews = held.reactionsSession !== session;
      if (isNews && held.reactionsSession !== undefined) {
        work.react({ liked: false, favorite: false });
        held.reactionsSession = undefined;
      }
      const liked = 'is_liked' in json ? json.is_liked === true : undefined;
      if ('is_favorite' in json) work.react({ favorite: json.is_favorite === true });
      if (isNews || !isDetail) work.react({ liked, likeCount: jsonIntOrNull(json.like_count) });
      if (liked !== undefined) held.reactionsSession = session;
    });
    return work;
  }

  /** Takes over what an edit has changed. The viewer's rights, like and favourite stay. */
  mergedWithEdit(work: Work, edited: JsonObject): void {
    const { capabilities: _, ...changes } = edited;
    const { editedAt } = this.#hold(work.imageId);
    const moment = presentMoment();
    for (const key of Object.keys(changes)) editedAt.set(key, moment);
    work.take({ ...work.json.peek(), ...changes });
  }

  /** Runs a change of a work's reactions. Until it has ended, and for older replies, its result counts. */
  async changing<T>(work: Work, change: () => Promise<T>): Promise<T> {
    const held = this.#held.get(work.imageId);
    if (!held) return change();
    try {
      return await held.changes.run(change);
    } catch (error) {
      // The reply was lost: the next one about the work tells whether the change was made.
      if (error instanceof ApiError && error.fate === 'unknown') held.reactionsSession = undefined;
      throw error;
    }
  }
}

const allowedOf = (capabilities: JsonObject): JsonObject =>
  Object.fromEntries(Object.entries(capabilities).filter(([, isAllowed]) => isAllowed === true));

/** The works of the present session. */
export const worksOf = perSession((api: ApiClient) => new WorkStore(api.tokens), { guestStays: true });
