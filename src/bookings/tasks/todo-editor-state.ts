import { type ReadonlySignal, signal } from '@preact/signals';
import { FirstSave } from '../../state/saving/first-save.ts';
import { saveChanges } from '../../state/saving/save-changes.ts';
import type { SavingPhone } from '../../state/saving/unanswered-saves.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { addDays } from '../../values/days.ts';
import { type JsonObject, textOrEmpty } from '../../values/json.ts';
import type { CalendarApi } from '../calendar/calendar-api.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { isCancelled, type ListedOrder } from '../common/listed-order.ts';
import { dueAt, dueDay, dueTime, type ListedTodo, writeTodo } from '../common/listed-todo.ts';
import { sendChange } from '../common/send-change.ts';
import type { TasksApi } from './tasks-api.ts';

interface TodoEditorOptions {
  readonly phone: SavingPhone;
  readonly tasks: TasksApi;
  readonly calendar: CalendarApi;
  /** The to-do to change; none for a new one. */
  readonly todo?: ListedTodo;
  /** When a new one is due; may be empty. */
  readonly initialDay: string;
  readonly today: string;
  /** The way on that an error offers. */
  readonly recover: ErrorRecovery;
}

/** One to-do while it is written: a title, and if wanted a day, a time, an order and a note. */
export class TodoEditorState extends ScreenState {
  readonly todoId: number | undefined;
  /** The two texts are written by their inputs. */
  readonly title = signal('');
  readonly note = signal('');
  readonly #dueDay = signal('');
  readonly dueDay: ReadonlySignal<string> = this.#dueDay;
  readonly #dueTime = signal('');
  readonly dueTime: ReadonlySignal<string> = this.#dueTime;
  readonly #bookingId = signal<number | undefined>(undefined);
  readonly bookingId: ReadonlySignal<number | undefined> = this.#bookingId;
  readonly #bookingOptions = signal<readonly ListedOrder[]>([]);
  /** The orders that the to-do can be linked to. */
  readonly bookingOptions: ReadonlySignal<readonly ListedOrder[]> = this.#bookingOptions;
  #hasChoices = false;
  readonly #options: TodoEditorOptions;
  readonly #before: JsonObject;
  readonly #firstSave: FirstSave<number | undefined>;

  constructor(options: TodoEditorOptions) {
    super();
    const { todo } = options;
    this.#options = options;
    this.#firstSave = new FirstSave({
      client: options.tasks.client,
      phone: options.phone,
      form: this,
      kind: 'todo',
      nameOf: ({ title }) => textOrEmpty(title),
      list: async () => (await this.#fetchTodos()).map((one) => ({ id: one.id, body: writeTodo(one) })),
      add: (body) => options.tasks.saveTodo(undefined, body),
      change: (id, body, sent, added = sent) => this.#change(id, body, added),
      idOf: (id) => id,
    });
    this.todoId = todo?.id;
    this.title.value = todo?.title ?? '';
    this.note.value = todo?.note ?? '';
    this.#dueDay.value = todo ? dueDay(todo) : options.initialDay;
    this.#dueTime.value = todo ? dueTime(todo) : '';
    this.#bookingId.value = todo?.orderId ?? undefined;
    if (todo?.order) this.#bookingOptions.value = [todo.order];
    this.#before = this.#fields();
  }

  override get isUnsaved(): boolean {
    return JSON.stringify(this.#fields()) !== JSON.stringify(this.#before);
  }

  setDueDay(day: string): void {
    this.#dueDay.value = day;
  }

  setDueTime(time: string): void {
    this.#dueTime.value = time;
  }

  linkBooking(id: number | undefined): void {
    this.#bookingId.value = id;
  }

  /** The orders of the month before and after; without them the link stays as it is. */
  async loadBookingChoices(): Promise<void> {
    if (this.#hasChoices) return;
    const middle = this.#dueDay.value || this.#options.today;
    const reply = await this.newestIfAny('choices', (signal) =>
      this.#options.calendar.fetchCalendar(addDays(middle, -31), addDays(middle, 30), signal),
    );
    if (!reply) return;
    this.#hasChoices = true;
    const choices = reply.bookings.filter((booking) => !isCancelled(booking));
    const own = this.#options.todo?.order;
    const isListed = choices.some(({ id }) => id === own?.id);
    this.#bookingOptions.value = own && !isListed ? [own, ...choices] : choices;
  }

  /** True once the service has it and the sheet may close. */
  async save(): Promise<boolean> {
    if (!this.title.value.trim()) return this.#refuse('请填写标题。', this.title);
    if (this.#dueTime.value && !this.#dueDay.value) return this.#refuse('填了时间也要选日期。', this.dueDay);
    const { todoId } = this;
    if (todoId === undefined)
      return this.#write(() => this.#firstSave.send(this.#body(), this.#before), '已加到我的任务');
    return this.#write(() => this.#change(todoId, this.#body(), this.#before), '已保存');
  }

  delete(): Promise<boolean> {
    return this.#write(() => this.#options.tasks.deleteTodo(this.todoId!), '已删除');
  }

  #write(request: () => Promise<unknown>, news: string): Promise<boolean> {
    return this.run(
      async () => {
        await sendChange(this, this.#options.tasks.client, request);
        tellLedgerChanged();
        if (this.isShown) showSnackMessage(news);
      },
      recoverInForm(this, this.#options.recover),
    );
  }

  #change(id: number, typed: JsonObject, shown: JsonObject): Promise<number | undefined> {
    return saveChanges({
      client: this.#options.tasks.client,
      typed,
      shown,
      read: async () => {
        const now = (await this.#fetchTodos()).find((todo) => todo.id === id);
        return now && writeTodo(now);
      },
      write: (merged) => this.#options.tasks.saveTodo(id, merged),
    });
  }

  #fetchTodos(): Promise<readonly ListedTodo[]> {
    return this.#options.tasks.fetchTodos(this.#options.today);
  }

  #refuse(message: string, field: unknown): false {
    this.showError(message, field);
    return false;
  }

  #fields(): JsonObject {
    return writeTodo({
      title: this.title.value.trim(),
      note: this.note.value,
      dueAt: dueAt(this.#dueDay.value, this.#dueTime.value),
      orderId: this.#bookingId.value ?? null,
    });
  }

  /** Leaves out what the opener did not know and the user did not touch: the service keeps it. */
  #body(): JsonObject {
    const { todo } = this.#options;
    const told = todo ? writeTodo(todo) : this.#before;
    const fields = Object.entries(this.#fields());
    return Object.fromEntries(fields.filter(([key, value]) => key in told || value !== this.#before[key]));
  }
}
