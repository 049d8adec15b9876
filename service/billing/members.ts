import type { ServiceContext } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';

const day = 24 * 60 * 60_000;

export interface Limits {
  /** Own reference queues, and the pictures in each. */
  readonly queues: number;
  readonly queuePictures: number;
  /** Queues shared with one other person, and with several; these have room for so many, owner included. */
  readonly pairQueues: number;
  readonly groupQueues: number;
  readonly groupPeople: number;
  /** How many days the link to a plan may live. */
  readonly shareDays: readonly number[];
  readonly canPrint: boolean;
  /** Room for works that nobody else sees. */
  readonly libraryGb: number;
}

/** How long a private library stays after its membership has ended. */
export const libraryGraceDays = 30;

/** What everybody has, and what members have. */
export const limits: Readonly<Record<'free' | 'member', Limits>> = {
  free: {
    queues: 5,
    queuePictures: 60,
    pairQueues: 1,
    groupQueues: 0,
    groupPeople: 0,
    shareDays: [1, 3, 7],
    canPrint: false,
    libraryGb: 0,
  },
  member: {
    queues: 50,
    queuePictures: 300,
    pairQueues: 20,
    groupQueues: 5,
    groupPeople: 8,
    shareDays: [1, 3, 7, 30],
    canPrint: true,
    libraryGb: 5,
  },
};

/** Who is a member and until when, for all areas to ask. */
export class Members {
  readonly #until: Record<string, number>;
  readonly #now: () => Date;

  constructor({ store, now }: ServiceContext) {
    this.#until = store.section('members', () => ({}));
    this.#now = now;
  }

  forget(hasLeft: HasLeft): void {
    dropUsers(this.#until, hasLeft);
  }

  /** The end of a membership in milliseconds, also of one that has ended; nothing for who never had one. */
  until(userId: number): number | undefined {
    return this.#until[userId];
  }

  isMember(userId: number): boolean {
    return (this.until(userId) ?? 0) > this.#now().getTime();
  }

  limitsOf(userId: number): Limits {
    return this.isMember(userId) ? limits.member : limits.free;
  }

  /** Adds days to a membership, after those that are left. Gives the added period. */
  extend(userId: number, days: number, at: number): { readonly start: number; readonly end: number } {
    const start = Math.max(this.until(userId) ?? 0, at);
    const end = start + days * day;
    this.#until[userId] = end;
    return { start, end };
  }

  /** Takes back what is left of a period that `extend` has added. */
  shorten(userId: number, { start, end }: { readonly start: number; readonly end: number }): void {
    const left = end - Math.max(start, this.#now().getTime());
    if (left > 0) this.#until[userId] = (this.until(userId) ?? 0) - left;
  }
}
