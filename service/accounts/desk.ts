import { shortestPassword } from '../../src/account/auth/password-length.ts';
import { badRequest, type Call, type Json, type ServiceContext } from '../core/area.ts';
import { textOf } from '../core/values.ts';
import { WorkBook } from '../works/work-book.ts';
import type { Account } from './account.ts';
import { AccountBook } from './account-book.ts';
import { Codes, type Purpose, type Target } from './codes.ts';
import { checkNewPassword, confirmPassword, type StoredPassword, storePassword } from './passwords.ts';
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

  /** The new password of somebody who has entered a code, and the address that the code went to. */
  async readNewPassword(purpose: Purpose, body: Json): Promise<{ target: Target; stored: StoredPassword }> {
    const token = textOf(body.flow_token);
    const password = textOf(body.password);
    this.codes.verifiedFlow(purpose, token);
    checkNewPassword(password, shortestPassword.whenNewOrForgotten);
    if (password !== textOf(body.confirm)) throw badRequest('两次输入的密码不一致。', 'password_mismatch');
    const stored = await storePassword(password);
    // Hashing takes a while: the same request may have come again and ended the flow.
    return { target: this.codes.verifiedFlow(purpose, token).target, stored };
  }
}
