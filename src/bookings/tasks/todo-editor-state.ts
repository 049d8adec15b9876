import { type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { hasChanges, mergeChanges } from '../../state/merge-changes.ts';
import { type Edit, joinFields, saveEdit } from '../../state/saving/edit.ts';
import { recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { addDays } from '../../values/days.ts';
import type { CalendarApi } from '../calendar/calendar-api.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { isCancelled, type ListedOrder } from '../common/listed-order.ts';
import {
  dueAt,
  dueDay,
  dueTime,
  type ListedTodo,
  type TodoFields,
  writeTodo,
} from '../common/listed-todo.ts';
import { rowDeleted } from '../common/row-form.ts';
import { sendChange } from '../common/send-change.ts';
import type { TasksApi } from './tasks-api.ts';

interface TodoEditorOptions {
  readonly tasks: TasksApi;
  readonly calendar: CalendarApi;
  /** The to-do to change; none for a new one. */
  readonly todo?: ListedTodo;
  /** When a new one is due; may be empty. */
  readonly initialDay: string;
  readonly today: string;
  /** Leads the user to what an error asks for, such as signing in. */
  readonly recover: ErrorRecovery;
}

/** As typed: the day and the time stand apart. */
interface TypedTodo extends Omit<TodoFields, 'dueAt'> {
  readonly dueDay: string;
  readonly dueTime: string;
}

const typedOf = ({ dueAt, ...todo }: TodoFields): TypedTodo => ({
  ...todo,
  dueDay: dueDay({ dueAt }),
  dueTime: dueTime({ dueAt }),
});

/** As the form gives them back while nothing is changed: without blanks around the title, and without seconds. */
const fieldsOf = (todo: ListedTodo): TodoFields => ({
  title: todo.title.trim(),
  note: todo.note,
  dueAt: todo.dueAt && dueAt(dueDay(todo), dueTime(todo)),
  orderId: todo.orderId,
});

const emptyTodo: TodoFields = { title: '', note: '', dueAt: null, orderId: null };

const toldOf = (todo: TodoFields): Partial<TodoFields> =>
  Object.fromEntries(Object.entries(todo).filter(([, value]) => value !== undefined));

/** One to-do while it is written: a title, and if wanted a day, a time, an order and a note. */
export class TodoEditorState extends ScreenState {
  readonly #typed = signal(typedOf(emptyTodo));
  readonly typed: ReadonlySignal<TypedTodo> = this.#typed;
  readonly #bookingOptions = signal<readonly ListedOrder[]>([]);
  /** The orders that the to-do can be linked to. */
  readonly bookingOptions: ReadonlySignal<readonly ListedOrder[]> = this.#bookingOptions;
  #hasChoices = false;
  readonly #options: TodoEditorOptions;
  /** As the sheet was opened: a new to-do gets its id while the sheet closes, whose title has to stay. */
  #todoId: number | undefined;
  /** What was typed into this. */
  #ground: Omit<Edit<TodoFields>, 'words'>;

  constructor(options: TodoEditorOptions) {
    super();
    const { todo } = options;
    this.#options = options;
    const base = todo ? fieldsOf(todo) : { ...emptyTodo, dueAt: options.initialDay || null };
    this.#todoId = todo?.id;
    this.#ground = { id: todo?.id, base };
    this.#typed.value = typedOf(base);
    if (todo?.order) this.#bookingOptions.value = [todo.order];
  }

  /** `undefined` for a new one. */
  get todoId(): number | undefined {
    return this.#todoId;
  }

  override get isUnsaved(): boolean {
    return hasChanges(this.#fields, this.#ground.base);
  }

  get #fields(): TodoFields {
    const { base } = this.#ground;
    const unlessUnknown = <T>(told: unknown, none: T) => (told === undefined ? undefined : none);
    const { dueDay, dueTime, ...typed } = this.#typed.value;
    return {
      ...typed,
      title: typed.title.trim(),
      note: typed.note || unlessUnknown(base.note, ''),
      dueAt: dueAt(dueDay, dueTime) ?? unlessUnknown(base.dueAt, null),
      orderId: typed.orderId ?? unlessUnknown(base.orderId, null),
    };
  }

  change<K extends keyof TypedTodo>(key: K, value: TypedTodo[K]): void {
    this.#typed.value = { ...this.#typed.value, [key]: value };
  }

  /** The orders of the month before and after; without them the link stays as it is. */
  async loadBookingChoices(): Promise<void> {
    if (this.#hasChoices) return;
    const middle = this.#typed.value.dueDay || this.#options.today;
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
    const { title, dueDay, dueTime } = this.#typed.value;
    if (!title.trim()) return this.#refuse('请填写标题。', 'title');
    if (dueTime && !dueDay) return this.#refuse('填了时间也要选日期。', 'dueDay');
    const typed = { ...this.#ground, words: this.#fields };
    return this.#write(
      () => this.#send(typed).catch(this.#beginAnew),
      typed.id === undefined ? '已加到我的任务' : '已保存',
    );
  }

  /** What was typed into a to-do that is deleted elsewhere stays, as a new one. */
  readonly #beginAnew = (error: unknown): never => {
    if (!(error instanceof ApiError && error.isGone)) throw error;
    this.#todoId = undefined;
    this.#ground = { base: emptyTodo };
    throw new ApiError(error.status, error.code, rowDeleted);
  };

  #send(typed: Edit<TodoFields>): Promise<void> {
    const { tasks, today } = this.#options;
    const fetchTodos = async () =>
      (await tasks.fetchTodos(today)).map((todo) => ({ id: todo.id, fields: fieldsOf(todo) }));
    return saveEdit(typed, {
      client: tasks.client,
      kind: 'todo',
      form: this,
      join: joinFields,
      bodyOf: writeTodo,
      marksOf: ({ title }) => [title],
      // What the list leaves out, such as an order where none is linked, counts as it was sent.
      list: async (sent) =>
        (await fetchTodos()).map(({ id, fields }) => ({ id, fields: { ...sent, ...toldOf(fields) } })),
      read: async (id) => (await fetchTodos()).find((todo) => todo.id === id)?.fields,
      write: (id, fields) => tasks.saveTodo(id, writeTodo(fields)),
      keep: ({ words, ...ground }, shown) => {
        const fields = mergeChanges(this.#fields, shown, words);
        this.#ground = ground;
        this.#typed.value = typedOf(fields);
      },
    });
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

  #refuse(message: string, field: keyof TypedTodo): false {
    this.showError(message, field);
    return false;
  }
}
