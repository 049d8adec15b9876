import { badRequest, Refusal, type ServiceContext } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';
import { dropFrom } from '../core/lists.ts';
import { RecordBook, Records } from '../core/records.ts';

/** What the AI does for credits: its name in the records, and the most that it may take each time. */
const aiTasks: Readonly<Record<string, { readonly model: string; readonly maximum: number }>> = {
  pose_analysis: { model: 'AI 动作分析', maximum: 8 },
  shoot_plan_polish: { model: 'AI 润色', maximum: 5 },
  publish_caption: { model: 'AI 配文', maximum: 12 },
};

const region = '中国大陆';

/** One movement of credits. They are frozen while a task runs. Times are in seconds. */
export interface LedgerEntry {
  readonly id: number;
  readonly user_id: number;
  readonly kind: 'AI_TOPUP' | 'AI_REFUND' | 'AI_HOLD' | 'AI_SETTLE' | 'AI_RELEASE';
  readonly region: string;
  readonly available_delta: number;
  readonly frozen_delta: number;
  readonly created: number;
}

export interface AiTask {
  readonly id: number;
  readonly user_id: number;
  readonly task: string;
  readonly key: string;
  readonly model: string;
  readonly region: string;
  readonly maximum: number;
  readonly created: number;
  state: 'RUNNING' | 'SUCCEEDED' | 'FAILED';
  /** What it has taken, once that is known. */
  actual: number | null;
}

interface CreditData {
  lastId: number;
  readonly ledger: LedgerEntry[];
  readonly tasks: AiTask[];
}

/** How many requests are at work on a task: one that is sent again joins the first. */
const runs = new WeakMap<AiTask, number>();

/** The credits of all users. A balance is the sum of its ledger and stands nowhere else. */
export class Credits {
  readonly #ledger: Records<'id', LedgerEntry>;
  readonly #tasks: Records<'id', AiTask>;
  readonly #now: () => Date;

  constructor(data: CreditData, now: () => Date) {
    const book = new RecordBook(data, now);
    this.#ledger = new Records(book, data.ledger, 'id', '这条积分记录不存在。');
    this.#tasks = new Records(book, data.tasks, 'id', '这次 AI 任务不存在。');
    this.#now = now;
  }

  ledgerOf(userId: number): LedgerEntry[] {
    return this.#ledger.all.filter((one) => one.user_id === userId);
  }

  tasksOf(userId: number): AiTask[] {
    return this.#tasks.all.filter((one) => one.user_id === userId);
  }

  forget(hasLeft: HasLeft): void {
    for (const { all } of [this.#ledger, this.#tasks]) {
      dropFrom<LedgerEntry | AiTask>(all, ({ user_id }) => hasLeft(user_id));
    }
  }

  available(userId: number): number {
    return this.ledgerOf(userId).reduce((sum, one) => sum + one.available_delta, 0);
  }

  /** What running tasks may still take. */
  frozen(userId: number): number {
    return this.ledgerOf(userId).reduce((sum, one) => sum + one.frozen_delta, 0);
  }

  /** The most that a task may take, and what there is to take it from. */
  estimate(userId: number, task: string): { maximum: number; available: number } {
    const known = Object.hasOwn(aiTasks, task) ? aiTasks[task] : undefined;
    if (!known) throw badRequest('没有这种 AI 任务。');
    return { maximum: known.maximum, available: this.available(userId) };
  }

  topUp(userId: number, amount: number): void {
    this.#move(userId, 'AI_TOPUP', amount, 0);
  }

  /** Removes credits whose price was refunded. */
  takeBack(userId: number, amount: number): void {
    this.#move(userId, 'AI_REFUND', -amount, 0);
  }

  /**
   * Freezes the most that a task may take, before it begins. The same key means the same task, which is
   * charged once; one that has succeeded already must not be done again. After a failure the key counts anew.
   */
  hold(userId: number, task: string, key: string): AiTask {
    const { maximum, available } = this.estimate(userId, task);
    const held = this.tasksOf(userId).find(
      (one) => one.task === task && one.key === key && one.state !== 'FAILED',
    );
    if (held) {
      runs.set(held, (runs.get(held) ?? 1) + 1);
      return held;
    }
    if (available < maximum) {
      throw new Refusal(402, 'insufficient_credits', `积分不足：需要 ${maximum}，当前可用 ${available}。`);
    }
    this.#move(userId, 'AI_HOLD', -maximum, maximum);
    const model = aiTasks[task]?.model ?? '';
    const created = this.#seconds;
    const fresh = { user_id: userId, task, key, model, region, maximum, created } as const;
    return this.#tasks.add({ ...fresh, state: 'RUNNING', actual: null });
  }

  /** Takes what the task has really used, never more than was held, and frees the rest. */
  settle(task: AiTask, used: number): void {
    if (task.state !== 'RUNNING') return;
    const actual = Math.min(used, task.maximum);
    this.#move(task.user_id, 'AI_SETTLE', task.maximum - actual, -task.maximum);
    Object.assign(task, { state: 'SUCCEEDED', actual });
  }

  /** Frees all credits that were held for a task, once all requests working on it have failed. */
  giveBack(task: AiTask): void {
    const others = (runs.get(task) ?? 1) - 1;
    runs.set(task, others);
    if (others < 1) this.#release(task);
  }

  #release(task: AiTask): void {
    if (task.state !== 'RUNNING') return;
    this.#move(task.user_id, 'AI_RELEASE', task.maximum, -task.maximum);
    Object.assign(task, { state: 'FAILED', actual: 0 });
  }

  /** Call at the start: tasks that ran when the service stopped have failed, and their credits are freed. */
  giveBackLost(): void {
    for (const task of this.#tasks.all) this.#release(task);
  }

  get #seconds(): number {
    return Math.floor(this.#now().getTime() / 1000);
  }

  #move(user_id: number, kind: LedgerEntry['kind'], available_delta: number, frozen_delta: number): void {
    this.#ledger.add({ user_id, kind, region, available_delta, frozen_delta, created: this.#seconds });
  }
}

/** The credits as the store has them. */
export function creditsOf({ store, now }: ServiceContext): Credits {
  return new Credits(
    store.section('credits', () => ({ lastId: 0, ledger: [], tasks: [] })),
    now,
  );
}
