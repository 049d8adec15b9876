import { AccountBook } from '../accounts/account-book.ts';
import { tagsOf } from '../catalog/tags.ts';
import type { Json, ServiceContext } from '../core/area.ts';
import { nextMoment } from '../core/moments.ts';
import { describeDetail, describeWork } from './describe-work.ts';
import { Follows } from './follows.ts';
import type { Work } from './work.ts';
import { WorkBook } from './work-book.ts';
import { pageOf, type WorkList, worksOf } from './work-pages.ts';

/** How many lists keep the order in which they were shown. */
const mostShown = 200;

/** The records and checks that all requests about works and their makers share. */
export class WorkDesk {
  readonly context: ServiceContext;
  readonly accounts: AccountBook;
  readonly works: WorkBook;
  readonly follows: Follows;
  readonly #shown = new Map<string, readonly Work[]>();

  constructor(context: ServiceContext) {
    this.context = context;
    this.accounts = new AccountBook(context);
    this.works = new WorkBook(context);
    this.follows = new Follows(context);
  }

  get now(): number {
    return this.context.now().getTime();
  }

  describe(works: readonly Work[], userId: number): Json[] {
    const tags = tagsOf(this.context.store);
    return works.map((work) => describeWork(work, userId, tags));
  }

  describeDetail(work: Work, userId: number): Json {
    return describeDetail(work, userId, tagsOf(this.context.store));
  }

  /** One page of a list of works as clients read it; see `pageOf`. */
  page(query: URLSearchParams, userId: number, list: WorkList): Json {
    const { works, all, nextCursor } = pageOf(query, list, nextMoment(this.context));
    if (!query.get('cursor')) this.remember(list, all);
    const items = this.describe(works, userId);
    return { items, total: all.length, next_cursor: nextCursor, has_more: nextCursor !== '' };
  }

  /** Keeps the order in which a list is shown. */
  remember({ name }: WorkList, works: readonly Work[]): void {
    this.#shown.delete(name);
    this.#shown.set(name, works);
    const [oldest = ''] = this.#shown.keys();
    if (this.#shown.size > mostShown) this.#shown.delete(oldest);
  }

  /**
   * The works beside this one in a list, in the order in which it was shown last: looking at a work, liking
   * it or dropping it from the list moves nothing under the finger.
   */
  neighbours(list: WorkList, work: Work): { before?: Work; after?: Work } {
    const present = worksOf(list, this.now);
    const shown = this.#shown.get(list.name) ?? [];
    const still = new Set([...present, work]);
    const order = shown.includes(work) ? shown.filter((one) => still.has(one)) : present;
    const place = order.indexOf(work);
    return place < 0 ? {} : { before: order[place - 1], after: order[place + 1] };
  }
}
