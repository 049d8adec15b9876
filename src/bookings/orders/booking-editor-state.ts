import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { dayKeyYmd, isDay } from '../../state/days.ts';
import { MiniAppDraftStore } from '../../state/draft-store.ts';
import { FirstSave } from '../../state/first-save.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { handleMiniAppApiError } from '../common/api-errors.ts';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';
import { loadAgainLater } from '../common/load-again.ts';
import { noteSave, savesEnded } from '../common/saves-under-way.ts';
import { sendChange } from '../common/send-change.ts';
import { ClientNames } from './client-names.ts';
import { type FormOptions, readEvent, readFormOptions } from './form-options.ts';
import { OrderForm } from './order-form.ts';
import { OrderImagesState } from './order-images.ts';
import { type OrderFields, readDraft, readOrder, writeDraft, writeOrder } from './order-record.ts';
import { OrdersApi } from './orders-api.ts';
import { PasteState } from './paste-state.ts';
import { bodyOf, findSentOrder, noteAnsweredOrder } from './sent-order.ts';
import { addMinutesToTimeText, isClockTime } from './times.ts';

export type OrderScope = Pick<AppScope, 'api' | 'deps' | 'openRoute' | 'handleApiErrorWithRecovery'>;

/** The order to open, or what a new one starts with. */
export interface OrderRoute {
  readonly bookingId?: number;
  readonly eventId?: number;
  readonly date?: string;
  readonly start?: string;
}

const textOf = (fields: OrderFields) => JSON.stringify(writeDraft(fields));

const differences = (fields: OrderFields, others: OrderFields): Partial<OrderFields> =>
  Object.fromEntries(
    Object.entries(fields).filter(([key, value]) => value !== others[key as keyof OrderFields]),
  );

/** One order: loaded, filled in, kept as a draft while it is not saved, saved and deleted. */
export class BookingEditorState extends ScreenState {
  readonly form: OrderForm;
  readonly clients: ClientNames;
  readonly images: OrderImagesState;
  readonly paste: PasteState;
  readonly #app: OrderScope;
  readonly #route: OrderRoute;
  readonly #api: OrdersApi;
  readonly #recover: ErrorRecovery;
  #drafts: MiniAppDraftStore;
  /** A new order has none until it is saved. */
  readonly #id: Signal<number | undefined>;
  readonly #order = signal<JsonObject>({});
  /** The order as the service last sent it. */
  readonly order: ReadonlySignal<JsonObject> = this.#order;
  readonly #options = signal<FormOptions>(readFormOptions({}));
  readonly options: ReadonlySignal<FormOptions> = this.#options;
  readonly #isReady = signal(false);
  readonly isReady: ReadonlySignal<boolean> = this.#isReady;
  readonly #loadError = signal('');
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #doing = signal<'saving' | 'deleting'>('saving');
  readonly #offeredDraft = signal<JsonObject | undefined>(undefined);
  /** What the form held when it was loaded or last saved. */
  #kept: OrderFields;
  readonly #firstSave: FirstSave;
  #isDeleted = false;

  constructor(app: OrderScope, route: OrderRoute) {
    super();
    this.#app = app;
    this.#route = route;
    this.#id = signal(route.bookingId);
    this.#api = new OrdersApi(app.api);
    this.#recover = handleMiniAppApiError(app);
    this.#drafts = this.#draftsOf(route.bookingId ?? `new-${route.eventId ?? 0}`);
    this.register(() => this.#drafts.close());
    this.#firstSave = new FirstSave({
      find: (sent) => findSentOrder(app.api, sent, this.#today),
      save: (id, body) => this.#api.saveOrder(id, body),
      onSending: () => {
        this.#drafts.saveSoon(this.#draft);
        void this.#drafts.flush();
      },
    });
    this.form = new OrderForm(app.deps.clock);
    this.#kept = this.form.all.value;
    this.clients = new ClientNames(this.#api, this.form);
    this.images = new OrderImagesState(this.#api, app);
    this.paste = new PasteState(this.#api, this.form, () => this.#today);
    for (const part of [this.clients, this.images, this.paste]) this.register(() => part.close());
    this.register(this.form.all.subscribe(() => this.#autosaveDraft()));
    this.register(onLedgerChanged(() => void this.#hearNews(), this));
  }

  get isNew(): boolean {
    return this.#id.value === undefined;
  }

  get bookingId(): number | undefined {
    return this.#id.value;
  }

  /** What the service is asked to do just now. */
  readonly doing = computed(() => (this.busy.value ? this.#doing.value : undefined));

  get offersDraft(): boolean {
    return this.#offeredDraft.value !== undefined;
  }

  /** Of the order as it is kept, not as it is being typed. */
  readonly title = computed(() => {
    if (this.isNew) return '新建单';
    const { client_cn, character_text } = this.#order.value;
    return [textOrEmpty(client_cn) || '单子', textOrEmpty(character_text)].filter(Boolean).join(' · ');
  });

  /** Where the chosen event takes place; empty without one. */
  readonly city = computed(() => {
    const id = this.form.fields.event_id.value;
    if (id === undefined) return '';
    const own = readEvent(asJsonMap(this.#order.value.event));
    return [...this.#options.value.events, own].find((event) => event.id === id)?.city ?? '';
  });

  #draftsOf(id: number | string): MiniAppDraftStore {
    return new MiniAppDraftStore(this.#app.deps, 'booking', id);
  }

  get #today(): string {
    return dayKeyYmd(this.#app.deps.clock.now());
  }

  async load(): Promise<void> {
    const { bookingId } = this;
    try {
      const loaded = await this.newest('order', async (signal) => {
        await savesEnded(this.#app.api, 'order', [bookingId]);
        const [options, saved] = await Promise.all([
          this.#api.fetchFormOptions(signal),
          bookingId === undefined ? undefined : this.#api.fetchOrder(bookingId, signal),
        ]);
        const order = saved ?? newOrder(this.#route, options);
        if (saved) this.#drafts.version = textOrEmpty(saved.updated_at);
        return { options, order, draft: await this.#drafts.load() };
      });
      if (loaded) this.#show(loaded.options, loaded.order, loaded.draft);
    } catch (error) {
      const isFirst = this.#loadError.value === '';
      this.#loadError.value = error instanceof ApiError ? error.message : '加载失败，请稍后重试。';
      if (!(error instanceof ApiError)) throw error;
      loadAgainLater(error, () => void this.load(), this.closed);
      if (isFirst) await this.#recover(error);
    }
  }

  #show(options: FormOptions, order: JsonObject, draft: JsonObject | undefined): void {
    const fields = readOrder(order);
    const typed = differences(this.form.all.value, this.#kept);
    const isOffered = this.#isReady.value
      ? this.offersDraft
      : draft && textOf(readDraft(draft)) !== textOf(fields);
    this.#kept = fields;
    batch(() => {
      this.#loadError.value = '';
      this.#options.value = options;
      this.#order.value = order;
      this.form.options = options;
      this.form.load(fields, { exists: !this.isNew });
      if (Object.keys(typed).length > 0) this.form.restore({ ...fields, ...typed });
      this.images.show(order, options.mostImages);
      this.#offeredDraft.value = isOffered ? draft : undefined;
    });
    // After the form: showing it is no change that a draft would have to keep.
    this.#isReady.value = true;
  }

  restoreDraft(): void {
    const draft = this.#offeredDraft.value;
    if (!draft) return;
    this.#firstSave.restore(draft.unanswered);
    this.#offeredDraft.value = undefined;
    this.form.restore(readDraft(draft));
  }

  discardDraft(): void {
    this.#offeredDraft.value = undefined;
    this.#autosaveDraft();
  }

  /** Runs at each change. A draft that is still on offer gives way only to newer words. */
  #autosaveDraft(): void {
    if (!this.#isReady.value || this.#isDeleted) return;
    const draft = this.#isChanged ? this.#draft : this.#offeredDraft.value;
    if (draft) this.#drafts.saveSoon(draft);
    else void this.#drafts.clear();
  }

  get #isChanged(): boolean {
    return textOf(this.form.all.value) !== textOf(this.#kept);
  }

  get #draft(): JsonObject {
    const draft = writeDraft(this.form.all.value);
    const { unanswered } = this.#firstSave;
    return unanswered ? { ...draft, unanswered } : draft;
  }

  /**
   * Something was saved elsewhere, perhaps by the form that stood here before and was left too early. An
   * order loads again around what was typed; a draft on offer may have become an order.
   */
  async #hearNews(): Promise<void> {
    if (!this.#isReady.value || this.busy.value) return;
    if (!this.isNew) return this.load();
    if (this.#offeredDraft.value && !(await this.#drafts.load())) this.#offeredDraft.value = undefined;
    this.#autosaveDraft();
  }

  /** Sets the end by the length of the shoot. */
  chooseDuration(minutes: number): void {
    const start = this.form.all.value.start_time;
    const end = addMinutesToTimeText(start, minutes);
    if (!start) showSnackMessage('先选开始时间');
    else if (end) this.form.change('end_time', end);
  }

  async save(): Promise<void> {
    if (this.busy.value) return;
    const fields = this.form.all.value;
    const record = writeOrder(fields);
    const { start_time, end_time } = record;
    if ([record.price_total, record.deposit, record.balance].includes(null)) {
      return this.showError('金额只能填数字。');
    }
    if (start_time && end_time && end_time <= start_time) {
      return this.showError('结束时间要晚于开始时间。');
    }
    this.#doing.value = 'saving';
    const { bookingId } = this;
    const saving = this.run(
      async () => {
        const body = bodyOf(record);
        const order = await sendChange(this, () =>
          this.isNew ? this.#sendNew(body) : this.#api.saveOrder(this.bookingId, body),
        );
        await this.#settle(order, fields);
      },
      async (error) => {
        this.showError(error.message);
        if (error.status !== 400) await this.#recover(error);
        return true;
      },
    );
    noteSave(this.#app.api, 'order', bookingId, saving);
    await saving;
  }

  async #sendNew(body: JsonObject): Promise<JsonObject> {
    try {
      return await this.#firstSave.send(body);
    } catch (error) {
      // The draft says whether the order may have arrived.
      this.#autosaveDraft();
      throw error;
    }
  }

  /** The service has the order. What was typed since it was sent is kept as a draft of what it has now. */
  async #settle(order: JsonObject, sent: OrderFields): Promise<void> {
    const { isNew } = this;
    const former = this.#drafts;
    const id = jsonIntOrNull(order.booking_id);
    if (id !== undefined) noteAnsweredOrder(this.#app.api, id);
    batch(() => {
      this.#id.value ??= id;
      this.#order.value = { ...this.#order.value, ...order };
      this.#offeredDraft.value = undefined;
      if (isNew) this.images.show(order, this.#options.value.mostImages);
    });
    this.#kept = sent;
    if (isNew) this.#drafts = this.#draftsOf(id ?? 0);
    this.#drafts.version = textOrEmpty(order.updated_at);
    await former.clear();
    if (this.#isChanged) {
      this.#drafts.saveSoon(this.#draft);
      await this.#drafts.flush();
    }
    if (isNew) (this.isShown ? former : this.#drafts).close();
    tellLedgerChanged(this);
    if (!this.isShown) return;
    // On a slow network the list that opens does not show a new order yet.
    showSnackMessage('已保存');
    if (isNew) this.#open(routeOfEvent(jsonIntOrNull(order.event_id)));
  }

  /** To the order's event, or to the calendar. */
  leave(): void {
    this.#open(routeOfEvent(this.form.all.value.event_id));
  }

  /** Back must not lead to this form again. */
  #open(path: string): void {
    this.#app.openRoute(path, { replace: true });
  }

  async deleteOrder(): Promise<void> {
    const { bookingId } = this;
    if (bookingId === undefined || this.busy.value) return;
    this.#doing.value = 'deleting';
    await this.run(async () => {
      await sendChange(this, () => this.#api.deleteOrder(bookingId));
      this.#isDeleted = true;
      await this.#drafts.clear();
      tellLedgerChanged(this);
      if (this.isShown) this.leave();
    });
  }
}

const routeOfEvent = (eventId: number | undefined) =>
  eventId === undefined ? '/mini-apps/bookings' : `/mini-apps/bookings/events/${eventId}`;

function newOrder(route: OrderRoute, options: FormOptions): JsonObject {
  const event = options.events.find(({ id }) => id !== undefined && id === route.eventId);
  const { date = '', start = '' } = route;
  return {
    event_id: event?.id ?? null,
    date: isDay(date) ? date : (event?.startDate ?? ''),
    ...(isClockTime(start) && { start_time: start }),
  };
}
