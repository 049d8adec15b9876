import { AccountBook } from '../accounts/account-book.ts';
import { tagsOf } from '../catalog/tags.ts';
import type { Call, Json, ServiceContext } from '../core/area.ts';
import { nextMoment } from '../core/moments.ts';
import { describeWork } from './describe-work.ts';
import { Follows } from './follows.ts';
import type { Work } from './work.ts';
import { WorkBook } from './work-book.ts';
import { type Placed, pageOf } from './work-pages.ts';

/** What all requests about works and their makers work with. */
export class WorkDesk {
  readonly context: ServiceContext;
  readonly accounts: AccountBook;
  readonly works: WorkBook;
  readonly follows: Follows;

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

  /** One page of a list of works as clients read it; see `pageOf`. */
  page({ query, userId }: Call, name: string, place: (askedAt: number) => Placed[]): Json {
    const { works, total, nextCursor } = pageOf(query, name, nextMoment(this.context), place);
    const items = this.describe(works, userId);
    return { items, total, next_cursor: nextCursor, has_more: nextCursor !== '' };
  }
}
