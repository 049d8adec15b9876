import type { Call, ServiceContext } from '../core/area.ts';
import { WorkBook } from '../works/work-book.ts';
import type { Account } from './account.ts';
import { AccountBook } from './account-book.ts';
import { Codes } from './codes.ts';
import { confirmPassword } from './passwords.ts';
import { Sessions } from './sessions.ts';

/** What all account requests work with. */
export class AccountDesk {
  readonly book: AccountBook;
  readonly sessions: Sessions;
  readonly codes: Codes;
  readonly works: WorkBook;
  readonly context: ServiceContext;

  constructor(context: ServiceContext) {
    this.context = context;
    this.book = new AccountBook(context);
    this.sessions = new Sessions(context);
    this.codes = new Codes(context);
    this.works = new WorkBook(context);
  }

  get now(): number {
    return this.context.now().getTime();
  }

  /** The account of a signed-in caller. */
  of(call: Call): Account {
    return this.book.get(call.userId);
  }

  /** Checks the password that a signed-in caller has entered. */
  confirmCaller(call: Call, password: string, wrong: string): Promise<void> {
    const failures = () => this.sessions.wrongPasswords(call.sessionId);
    return confirmPassword(this.of(call), password, failures, this.now, wrong);
  }
}
