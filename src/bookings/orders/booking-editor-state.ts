import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { dayKeyYmd, isDay } from '../../state/days.ts';
import { FirstSave } from '../../state/first-save.ts';
import { FormDraft } from '../../state/form-draft.ts';
import { noteSave, savesEnded } from '../../state/saves-under-way.ts';
import { handleMiniAppApiError, recoverInForm } from '../../state/screen-recovery.ts';
import { type ErrorRecovery, ScreenState } from '../../state/screen-state.ts';
import { notACount, parseCount } from '../../state/typed-count.ts';
import { PhotoCalendarApi } from '../../tools/photo-calendar/photo-calendar-api.ts';
import { SunSummaryCardState } from '../../tools/photo-calendar/sun-summary-card-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { onLedgerChanged, tellLedgerChanged } from '../common/ledger-news.ts';
import { loadAgainLater } from '../common/load-again.ts';
import { sendChange } from '../common/send-change.ts';
import { ClientNames } from './client-names.ts';
import { bodyOf, findEqualOrders } from './equal-orders.ts';
import { type FormOptions, readEvent, readFormOptions } from './form-options.ts';
import { OrderForm } from './order-form.ts';
import { OrderImagesState } from './order-images.ts';
import {
  mergeOrder,
  type OrderFields,
  readDraft,
  readOrder,
  writeDraft,
  writeOrder,
} from './order-record.ts';
import { OrdersApi } from './orders-api.ts';
import { PasteState } from './paste-state.ts';
import { addMinutesToTimeText, isClockTime } from './times.ts';

export type OrderScope = Pick<AppScope, 'api' | 'deps' | 'openRoute' | 'handleApiErrorWithRecovery'>;

/** The order to open, or what a new one starts with. */
export interface OrderRoute {
  readonly bookingId?: number;
  readonly eventId?: number;
  readonly date?: string;
  readonly start?: string;
}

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
  /** What the form held when it was loaded or last saved. */
  #kept: OrderFields;
  readonly #firstSave: FirstSave<JsonObject>;
  readonly #draft: FormDraft;
  /** Something changed while a request was under way, or by it. */
  #hasMissedNews = false;

  constructor(app: OrderScope, route: OrderRoute) {
    super();
    this.#app = app;
    this.#route = route;
    this.#id = signal(route.bookingId);
    this.#api = new OrdersApi(app.api);
    this.#recover = handleMiniAppApiError(app);
    this.#firstSave = new FirstSave({
      client: app.api,
      kind: 'order',
      findEqual: (body) => findEqualOrders(app.api, body, this.#today),
      add: (body) => this.#api.saveOrder(undefined, body),
      change: (id, body) => this.#api.saveOrder(id, body),
      idOf: (order) => jsonIntOrNull(order.booking_id),
    });
    this.form = new OrderForm(app.deps.clock);
    this.#kept = this.form.all.value;
    this.clients = new ClientNames(this.#api, this.form);
    this.images = new OrderImagesState(this.#api, app);
    this.paste = new PasteState(this.#api, this.form, () => this.#today);
    for (const part of [this.clients, this.images, this.paste]) this.register(() => part.close());
    this.#draft = new FormDraft({
      deps: app.deps,
      kind: 'booking',
      id: route.bookingId ?? `new-${route.eventId ?? 0}`,
      write: () => writeDraft(this.form.all.value),
      read: (draft) => this.form.restore(readDraft(draft)),
      firstSave: this.#firstSave,
    });
    this.register(() => this.#draft.close());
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
    return this.#draft.isOffered.value;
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
          bookingId === undefined ? undefined : this.#fetchOrder(bookingId, signal),
        ]);
        const order = saved ?? newOrder(this.#route, options);
        const draft = await this.#draft.stored(saved && textOrEmpty(saved.updated_at));
        return { options, order, draft };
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

  /** The light of its day is asked for at once: where it can, it shows together with the form. */
  async #fetchOrder(id: number, signal: AbortSignal): Promise<JsonObject> {
    const order = await this.#api.fetchOrder(id, signal);
    const { city } = readEvent(asJsonMap(order.event));
    const sun = new SunSummaryCardState(new PhotoCalendarApi(this.#app.api));
    if (city) void sun.load({ city_name: city }, textOrEmpty(order.date));
    return order;
  }

  /** Shows the order around what was typed into the form since it was shown last. */
  #show(options: FormOptions, order: JsonObject, draft: JsonObject | undefined): void {
    const fields = readOrder(order);
    const merged = mergeOrder(this.form.all.value, this.#kept, fields);
    batch(() => {
      this.#loadError.value = '';
      this.#options.value = options;
      this.#order.value = order;
      this.form.options = options;
      this.form.load(fields, { exists: !this.isNew });
      this.images.show(order, options.mostImages);
      if (JSON.stringify(merged) !== JSON.stringify(fields)) this.form.restore(merged);
    });
    this.#kept = fields;
    this.#draft.begin(writeDraft(fields), draft);
    this.#isReady.value = true;
  }

  restoreDraft(): void {
    this.#draft.restore();
  }

  discardDraft(): void {
    this.#draft.discard();
  }

  /**
   * Something was saved elsewhere, perhaps by the form that stood here before and was left too early. An
   * order loads again around what was typed; a draft on offer may have become an order.
   */
  async #hearNews(): Promise<void> {
    this.#hasMissedNews = this.busy.value;
    if (!this.#isReady.value || this.#hasMissedNews) return;
    await (this.isNew ? this.#draft.followSaves() : this.load());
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
    const wrongAmount = (['price_total', 'deposit', 'balance'] as const).find((key) => record[key] === null);
    if (wrongAmount) return this.showError('金额只能填数字。', wrongAmount);
    const wrongCount = (['photo_count', 'deliver_days'] as const).find(
      (key) => parseCount(fields[key]) === undefined,
    );
    if (wrongCount) return this.showError(notACount, wrongCount);
    if (start_time && end_time && end_time <= start_time) {
      return this.showError('结束时间要晚于开始时间。', 'end_time');
    }
    // A load under way would change what the typed words are compared with.
    void this.newest('order', async () => undefined);
    this.#doing.value = 'saving';
    const { bookingId } = this;
    const saving = this.run(
      () => sendChange(this, () => this.#send(fields)),
      recoverInForm(this, this.#recover),
    );
    noteSave(this.#app.api, 'order', bookingId, saving);
    await saving;
    // Its answer was lost: what is typed from now on is kept for the order as it has become.
    if (this.#hasMissedNews && this.isShown) void this.#hearNews();
  }

  async #send(typed: OrderFields): Promise<void> {
    const id = this.bookingId;
    if (id === undefined) {
      // The draft says whether the order may have arrived.
      const order = await this.#firstSave.send(bodyOf(writeOrder(typed))).finally(() => this.#draft.keep());
      return this.#settle(order, typed, typed);
    }
    // Another phone may have changed it since it was shown here.
    const now = readOrder(await this.#api.fetchOrder(id));
    const merged = mergeOrder(typed, this.#kept, now);
    await this.#settle(await this.#firstSave.change(id, bodyOf(writeOrder(merged))), typed, merged);
  }

  /** The service has the order. What was typed since it was sent is kept as a draft of what it has now. */
  async #settle(order: JsonObject, typed: OrderFields, sent: OrderFields): Promise<void> {
    const { isNew } = this;
    const id = this.bookingId ?? jsonIntOrNull(order.booking_id);
    batch(() => {
      this.#id.value = id;
      this.#order.value = { ...this.#order.value, ...order };
      if (isNew) this.images.show(order, this.#options.value.mostImages);
      if (sent !== typed) this.form.load(mergeOrder(this.form.all.value, typed, sent), { exists: true });
    });
    this.#kept = sent;
    await this.#draft.settle(writeDraft(sent), id ?? 0, textOrEmpty(order.updated_at));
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
    await this.run(
      async () => {
        await sendChange(this, () => this.#api.deleteOrder(bookingId));
        await this.#draft.end();
        tellLedgerChanged(this);
        if (this.isShown) this.leave();
      },
      recoverInForm(this, this.#recover),
    );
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
