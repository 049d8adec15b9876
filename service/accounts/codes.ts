import { randomBytes, randomInt } from 'node:crypto';
import { Refusal, type ServiceContext } from '../core/area.ts';
import { addNewest, dropFrom, putNewest } from '../core/lists.ts';
import { isRecent } from '../core/moments.ts';
import type { Phone } from './account.ts';

const minute = 60_000;
export const resendAfter = 60;
const codeLifetime = 10 * minute;
const flowLifetime = 30 * minute;
const triesAllowed = 5;
const sendsAnHour = 6;
/** The most entries of each list, as anybody can ask for codes for any address. */
const mostKept = 2000;

/** Where a code goes. */
export type Target = { readonly phone: Phone } | { readonly email: string };

export type Purpose = 'register' | 'recover' | 'bind' | 'delete';

interface SentCode {
  readonly code: string;
  readonly sentAt: number;
  wrong: number;
}

/** A sign-up or recovery on its way: whoever holds the token goes on with it. */
export interface Flow {
  readonly token: string;
  readonly purpose: Purpose;
  readonly target: Target;
  readonly until: number;
  verified: boolean;
}

export const addressOf = (target: Target): string =>
  'phone' in target ? `+${target.phone.dial} ${target.phone.number}` : target.email;

/** "+86 138****8000", "li***@example.com" */
export function maskedTarget(target: Target): string {
  if ('phone' in target) {
    const { dial, number } = target.phone;
    return `+${dial} ${number.slice(0, 3)}****${number.slice(-Math.min(4, number.length - 4))}`;
  }
  const [name = '', domain] = target.email.split('@');
  return `${name.slice(0, 2)}***@${domain}`;
}

/** Sends codes and checks them. A code belongs to its purpose and address, whatever flow asked for it. */
export class Codes {
  readonly #data: { sent: Record<string, SentCode>; sends: Record<string, number[]>; flows: Flow[] };
  readonly #context: ServiceContext;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#data = context.store.section('codes', () => ({ sent: {}, sends: {}, flows: [] }));
  }

  get #now() {
    return this.#context.now().getTime();
  }

  /** How long until another code may go out, in seconds. */
  secondsLeft(purpose: Purpose, target: Target): number {
    const sent = this.#data.sent[`${purpose} ${addressOf(target)}`];
    if (!sent || !isRecent(sent.sentAt, this.#now, resendAfter * 1000)) return 0;
    return Math.ceil((sent.sentAt + resendAfter * 1000 - this.#now) / 1000);
  }

  isPending(purpose: Purpose, target: Target): boolean {
    const sent = this.#data.sent[`${purpose} ${addressOf(target)}`];
    return sent !== undefined && sent.sentAt + codeLifetime > this.#now && sent.wrong < triesAllowed;
  }

  /**
   * Sends a code, or the text `instead` to an address that gets none. The reply is the same, so that nobody
   * but the owner of the address can tell.
   */
  send(purpose: Purpose, target: Target, instead?: string): void {
    const name = addressOf(target);
    const wait = this.secondsLeft(purpose, target);
    if (wait > 0) throw new Refusal(429, 'rate_limited', `验证码刚刚发送过，请 ${wait} 秒后再试。`);
    const sends = (this.#data.sends[name] ?? []).filter((time) => isRecent(time, this.#now, 60 * minute));
    if (sends.length >= sendsAnHour) {
      const code = purpose === 'recover' ? 'recover_blocked' : 'send_blocked';
      throw new Refusal(429, code, '验证码发送次数过多，请一小时后再试。');
    }
    putNewest(this.#data.sends, name, [...sends, this.#now], mostKept);
    const code = instead ? '' : String(randomInt(1_000_000)).padStart(6, '0');
    putNewest(this.#data.sent, `${purpose} ${name}`, { code, sentAt: this.#now, wrong: 0 }, mostKept);
    const text = instead ?? `验证码 ${code}，10 分钟内有效，请勿告诉他人。`;
    this.#context.log(`${'phone' in target ? '短信' : '邮件'}（${name}）：【Tavlo】${text}`);
  }

  /**
   * Sends a code for a flow. If one was sent a moment ago, the refusal tells the flow's token: that code can
   * be entered there, should the reply to it have been lost.
   */
  sendFor({ purpose, target, token }: Flow, instead?: string): void {
    const wait = this.secondsLeft(purpose, target);
    if (wait > 0) {
      throw new Refusal(429, 'rate_limited', `验证码刚刚发送过，请 ${wait} 秒后再重新发送。`, {
        step: 'verify',
        flow_token: token,
      });
    }
    this.send(purpose, target, instead);
  }

  /** Throws unless this is the code that was sent; it counts once. */
  check(purpose: Purpose, target: Target, code: string): void {
    const key = `${purpose} ${addressOf(target)}`;
    const sent = this.#data.sent[key];
    if (!sent || !this.isPending(purpose, target)) {
      throw new Refusal(400, 'code_expired', '验证码已失效，请重新获取。');
    }
    if (sent.code === '' || sent.code !== code) {
      sent.wrong++;
      const left = triesAllowed - sent.wrong;
      if (left === 0) throw new Refusal(400, 'code_expired', '验证码输错次数过多，请重新获取。');
      throw new Refusal(400, 'code_wrong', `验证码不正确，还可以再试 ${left} 次。`);
    }
    delete this.#data.sent[key];
  }

  forget(addresses: ReadonlySet<string>): void {
    const { sent, sends, flows } = this.#data;
    for (const section of [sent, sends]) {
      const known = Object.keys(section).filter((key) => addresses.has(key.replace(/^[a-z]+ /, '')));
      for (const key of known) delete section[key];
    }
    dropFrom(flows, ({ target }) => addresses.has(addressOf(target)));
  }

  openFlow(purpose: Purpose, target: Target): Flow {
    const token = randomBytes(24).toString('base64url');
    const flow = { token, purpose, target, until: this.#now + flowLifetime, verified: false };
    this.#data.flows = this.#data.flows.filter((one) => one.until > this.#now);
    addNewest(this.#data.flows, flow, mostKept);
    return flow;
  }

  findFlow(purpose: Purpose, token: string): Flow | undefined {
    return this.#data.flows.find(
      (one) => one.token === token && one.purpose === purpose && one.until > this.#now,
    );
  }

  flow(purpose: Purpose, token: string): Flow {
    const flow = this.findFlow(purpose, token);
    if (!flow) throw new Refusal(400, 'flow_expired', '操作已超时，请重新获取验证码。');
    return flow;
  }

  /** A flow whose code has been entered. */
  verifiedFlow(purpose: Purpose, token: string): Flow {
    const flow = this.flow(purpose, token);
    if (!flow.verified) throw new Refusal(400, 'code_required', '请先输入验证码。');
    return flow;
  }

  closeFlow(token: string): void {
    this.#data.flows = this.#data.flows.filter((one) => one.token !== token);
  }
}
