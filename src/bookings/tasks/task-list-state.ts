import { type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { perUser } from '../../state/per-session.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { sendChange } from '../common/send-change.ts';
import { LedgerPageState, type LedgerScope } from '../frame/ledger-page-state.ts';
import type { Task, TaskKind, TaskList } from './task.ts';
import { TasksApi } from './tasks-api.ts';

const taskKindFilter = perUser(() => signal(''));
const taskEventFilter = perUser(() => signal(''));

/** The filter value for orders that belong to no event. */
export const withoutEvent = '0';

const doneTexts: Readonly<Record<string, string>> = {
  shoot: '已标为“已拍摄”',
  retouch: '已标为“已修图”',
  deliver: '已标为“已交付”',
  balance: '已记“已收尾款”',
  todo: '待办已完成',
} satisfies Record<TaskKind, string>;
const undoMs = 5000;
/** How long undo is offered after it has failed: the user may need a while to find a network. */
const retryMs = 15_000;
/** A ticked row stays in sight for a moment. */
const reloadPauseMs = 250;

/** What there is to do now, as the service reckons it from the ledger. */
export class TaskListState extends LedgerPageState<TaskList> {
  readonly #api: TasksApi;
  readonly #kindFilter: Signal<string>;
  /** Empty for all kinds. */
  readonly kindFilter: ReadonlySignal<string>;
  readonly #eventFilter: Signal<string>;
  /** An event's id, `withoutEvent`, or empty for all. */
  readonly eventFilter: ReadonlySignal<string>;
  readonly #pendingKeys = signal<ReadonlySet<string>>(new Set());
  /** The keys of ticked tasks that still stand in the list. */
  readonly pendingKeys: ReadonlySignal<ReadonlySet<string>> = this.#pendingKeys;
  /** Ticked tasks whose request has succeeded. They are gone from the list once it has loaded again. */
  readonly #answered = new Set<string>();
  #answeredBeforeLoad: readonly string[] = [];

  constructor(app: LedgerScope & Pick<AppScope, 'session'>) {
    super(app);
    this.#api = new TasksApi(app.api);
    this.#kindFilter = taskKindFilter(app);
    this.kindFilter = this.#kindFilter;
    this.#eventFilter = taskEventFilter(app);
    this.eventFilter = this.#eventFilter;
  }

  protected async fetch(closed: AbortSignal): Promise<TaskList> {
    this.#answeredBeforeLoad = [...this.#answered];
    const [event, kind] = [this.#eventFilter.value, this.#kindFilter.value];
    const reply = await this.#api.fetchTasks(this.today, event, kind, closed);
    const isOffered = reply.events.some(({ id }) => id === event);
    if (!event || event === withoutEvent || isOffered || closed.aborted) return reply;
    // The chosen event is no longer offered: its filter would hide all other tasks.
    this.#eventFilter.value = '';
    return this.fetch(closed);
  }

  protected override accept(): void {
    this.#release(this.#answeredBeforeLoad);
  }

  #release(keys: readonly string[]): void {
    for (const key of keys) this.#answered.delete(key);
    this.#pendingKeys.value = new Set([...this.#pendingKeys.value].filter((key) => !keys.includes(key)));
  }

  /** Choosing the same kind again takes the filter away. */
  chooseKind(kind: string): void {
    this.#kindFilter.value = kind === this.#kindFilter.value ? '' : kind;
    void this.load();
  }

  chooseEvent(event: string): void {
    this.#eventFilter.value = event;
    void this.load();
  }

  /** Ticks a task off. Several may be on their way at once, each only once. */
  async completeTask(task: Task): Promise<void> {
    const { key, kind } = task;
    if (this.#pendingKeys.value.has(key)) return;
    this.#pendingKeys.value = new Set(this.#pendingKeys.value).add(key);
    try {
      const undo = await sendChange(this, this.#api.client, () => this.#api.completeTask(task, this.today));
      this.#answered.add(key);
      tellLedgerChanged(this);
      if (!this.isShown) return;
      this.#offerUndo(doneTexts[kind] ?? '已完成', undo);
      await new Promise((done) => setTimeout(done, reloadPauseMs));
    } catch (error) {
      this.#release([key]);
      const isHandled = error instanceof ApiError && this.isShown && (await this.recover(error));
      if (!isHandled && this.isShown) tellFailure(error);
    }
    if (this.isShown) await this.load();
  }

  /** The message stays when the user leaves the page, with its button to undo. */
  #offerUndo(text: string, undo: () => Promise<unknown>, ms = undoMs): void {
    const takeBack = async () => {
      try {
        await undo();
        showSnackMessage('已撤销');
      } catch (error) {
        // The task is no longer in the list: only this message can undo it.
        if (error instanceof ApiError && error.mayPass) this.#offerUndo(error.message, undo, retryMs);
        else tellFailure(error);
      }
      tellLedgerChanged();
    };
    showSnackMessage(text, {
      ms,
      testId: 'tk-undo-bar',
      action: { label: '撤销', testId: 'tk-undo', onTap: () => void takeBack() },
    });
  }
}

const tellFailure = (error: unknown) =>
  showSnackMessage(error instanceof ApiError ? error.message : '操作失败，请稍后重试');
