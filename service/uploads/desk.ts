/*
 * Builds the books and stores that uploads work with, once and from one service context, and
 * carries them as one object to the route builders. It also holds the check that routes run before
 * they accept an upload.
 */
import { AccountBook } from '../accounts/account-book.ts';
import { needsPhone } from '../accounts/contact.ts';
import { Members } from '../billing/members.ts';
import { type Call, Refusal, type ServiceContext } from '../core/area.ts';
import { WorkBook } from '../works/work-book.ts';
import { Drafts } from './drafts.ts';
import { Storing } from './storing.ts';
import { Tickets } from './tickets.ts';

/** Everything that the requests for uploads share. */
export class UploadDesk {
  readonly context: ServiceContext;
  readonly accounts: AccountBook;
  readonly members: Members;
  readonly works: WorkBook;
  readonly drafts: Drafts;
  readonly tickets: Tickets;
  readonly storing: Storing;

  constructor(context: ServiceContext) {
    this.context = context;
    this.accounts = new AccountBook(context);
    this.members = new Members(context);
    this.works = new WorkBook(context);
    this.drafts = new Drafts(context);
    this.tickets = new Tickets(context);
    // Must come after `works` is set: it gets that same WorkBook, and would get undefined any
    // earlier.
    this.storing = new Storing(context, this.works);
  }

  /** Refuses users who have to bind a phone number first. */
  admit({ userId }: Call): void {
    // Passing returns nothing; only the throw stops a request, so callers run this before they
    // touch files.
    if (needsPhone(this.accounts.get(userId))) {
      throw new Refusal(403, 'phone_verification_required', '绑定中国大陆手机号后才能上传作品。');
    }
  }
}
