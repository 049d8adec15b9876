import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { PhotoCalendarApi } from '../../tools/photo-calendar/photo-calendar-api.ts';
import { SunSummaryCardState } from '../../tools/photo-calendar/sun-summary-card-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { formatMonthDayWeekday, isDay } from '../../values/days.ts';
import { addMinutesToTimeText, isClockTime } from '../../values/hours.ts';
import type { JsonObject } from '../../values/json.ts';
import { parseAmountToCents } from '../../values/money.ts';
import { notACount, parseCount } from '../../values/typed-count.ts';
import { joinParts } from '../common/join-parts.ts';
import { RecordEditorState, type RecordFormat } from '../common/record-editor-state.ts';
import { dayFilterOf } from '../events/day-filters.ts';
import { EventsApi } from '../events/events-api.ts';
import { ClientNames } from './client-names.ts';
import { type FormOptions, readFormOptions } from './form-options.ts';
import { type OrderDetails, readOrderDetails } from './order-details.ts';
import { OrderForm } from './order-form.ts';
import { OrderImagesState } from './order-images.ts';
import {
  type BookingOrderRecord,
  joinOrder,
  type OrderFields,
  readOrder,
  writeOrder,
} from './order-record.ts';
import { OrdersApi } from './orders-api.ts';
import { PasteState } from './paste-state.ts';

export type OrderScope = Pick<
  AppScope,
  'api' | 'deps' | 'openRoute' | 'handleApiErrorWithRecovery' | 'session'
>;

/** The order to open, or what a new one starts with. */
export interface OrderRoute {
  readonly bookingId?: number;
  readonly eventId?: number;
  readonly date?: string;
  readonly start?: string;
}

const amounts = ['price_total', 'deposit', 'balance'] as const;

/** One order while it is written, with what stands beside its fields. */
export class BookingEditorState extends RecordEditorState<OrderFields> {
  readonly form: OrderForm;
  readonly clients: ClientNames;
  readonly images: OrderImagesState;
  readonly paste: PasteState;
  readonly #app: OrderScope;
  readonly #route: OrderRoute;
  readonly #api: OrdersApi;
  /** The order as the service last sent it. */
  readonly order: ReadonlySignal<OrderDetails> = computed(() => readOrderDetails(this.saved.value));
  readonly #options = signal<FormOptions>(readFormOptions({}));
  readonly options: ReadonlySignal<FormOptions> = this.#options;

  constructor(app: OrderScope, route: OrderRoute) {
    const { bookingId, eventId } = route;
    const draft = { kind: 'booking', id: bookingId ?? nameOfNewDraft(eventId) };
    super(app, { kind: 'order', idKey: 'booking_id', id: bookingId, draft, format: orderFormat });
    this.#app = app;
    this.#route = route;
    this.#api = new OrdersApi(app.api);
    this.form = new OrderForm(app.deps.clock);
    this.clients = new ClientNames(this.#api, this.form);
    this.images = new OrderImagesState(this.#api, app, () => this.follow());
    this.paste = new PasteState(this.#api, this.form, () => this.today);
    for (const part of [this.clients, this.images, this.paste]) this.include(part);
  }

  get bookingId(): number | undefined {
    return this.id;
  }

  /** Names the saved order: it does not change while the user types. */
  readonly title = computed(() => {
    const { client_cn, character_text } = readOrder(this.saved.value);
    return this.isNew ? '新建单' : joinParts(client_cn || '单子', character_text);
  });

  /** Where the chosen event takes place; empty without one. */
  readonly city = computed(() => {
    const id = this.form.fields.event_id.value;
    const events = [...this.#options.value.events, this.order.value.event];
    return events.find((event) => event?.id === id)?.city ?? '';
  });

  protected get fields(): OrderFields {
    return this.form.all.value;
  }

  protected fill(fields: OrderFields, saved?: OrderFields): void {
    if (saved) this.form.load(fields, { exists: !this.isNew, saved });
    else this.form.restore(fields);
  }

  protected get nameOfNewDraft(): string {
    return nameOfNewDraft(this.fields.event_id);
  }

  protected async fetchShown(id: number | undefined, signal: AbortSignal): Promise<JsonObject> {
    const [options, order] = await Promise.all([
      this.#api.fetchFormOptions(signal),
      id === undefined ? undefined : this.#fetchWithSun(id, signal),
    ]);
    this.#options.value = options;
    this.form.options = options;
    return order ?? newOrder(this.#route, options);
  }

  /** Loads the sun times of the order's day as well, so that their card can show together with the form. */
  async #fetchWithSun(id: number, signal: AbortSignal): Promise<JsonObject> {
    const order = await this.#api.fetchOrder(id, signal);
    const city = readOrderDetails(order).event?.city;
    const sun = new SunSummaryCardState(new PhotoCalendarApi(this.#app.api));
    if (city) void sun.load({ city_name: city }, readOrder(order).date);
    return order;
  }

  protected override accept(order: JsonObject): void {
    this.images.show(readOrderDetails(order), this.#options.peek().mostImages);
  }

  protected fetchRecord(id: number): Promise<JsonObject> {
    return this.#api.fetchOrder(id);
  }

  protected fetchList({ event_id, date }: OrderFields): Promise<readonly JsonObject[]> {
    return new EventsApi(this.#app.api).fetchOrderRecords(event_id, date, this.today);
  }

  protected saveRecord(id: number | undefined, body: JsonObject): Promise<JsonObject | undefined> {
    return this.#api.saveOrder(id, body);
  }

  protected deleteRecord(id: number): Promise<unknown> {
    return this.#api.deleteOrder(id);
  }

  protected findFault(fields: OrderFields): readonly [message: string, field: keyof OrderFields] | undefined {
    const record = writeOrder(fields);
    const { start_time, end_time } = record;
    const saved = readOrder(this.saved.value);
    const wrongAmount = amounts.find((key) => record[key] === null && fields[key] !== saved[key]);
    if (wrongAmount) return ['金额只能填数字。', wrongAmount];
    const wrongCount = (['photo_count', 'deliver_days'] as const).find(
      (key) => parseCount(fields[key]) === undefined,
    );
    if (wrongCount) return [notACount, wrongCount];
    if (start_time && end_time && end_time <= start_time) return ['结束时间要晚于开始时间。', 'end_time'];
    return undefined;
  }

  /** Sets the end by the length of the shoot. */
  chooseDuration(minutes: number): void {
    const start = this.form.all.value.start_time;
    const end = addMinutesToTimeText(start, minutes);
    if (!start) showSnackMessage('先选开始时间');
    else if (end) this.form.change('end_time', end);
  }

  async save(): Promise<void> {
    const { isNew } = this;
    if (!(await this.saveForm())) return;
    const { event_id, date } = readOrder(this.saved.value);
    if (isNew && event_id === undefined && !date) this.#tellWhereUndated();
    // Needed on a slow network, where the list that opens does not show the new order yet.
    else showSnackMessage('已保存');
    if (!isNew) return;
    if (event_id !== undefined) this.#reveal(event_id, date);
    this.#open(routeOfEvent(event_id));
  }

  /** The event's page opens now. On another day the new order would seem to be missing there. */
  #reveal(eventId: number, date: string): void {
    const filter = dayFilterOf(this.#app, eventId);
    if (filter.value !== 'all') filter.value = date || 'none';
  }

  /** An order without a date is not in the calendar, which opens now: the message leads to the order. */
  #tellWhereUndated(): void {
    const route = `/mini-apps/bookings/${this.bookingId}`;
    const open = () => this.#app.openRoute(route, { fromMessage: true });
    showSnackMessage('已保存到“漫展 → 正片”', {
      ms: 8000,
      action: { label: '打开', testId: 'bk-order-open', onTap: open },
    });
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
    if (await this.deleteForm()) this.leave();
  }
}

const orderFormat: RecordFormat<OrderFields> = {
  read: readOrder,
  /** A price that is typed and deleted again leaves a balance of "0". */
  plain(fields) {
    const zeros = amounts.filter((key) => parseAmountToCents(fields[key]) === 0).map((key) => [key, '']);
    return { ...fields, ...Object.fromEntries(zeros) };
  },
  /** Everything but `character_path`, which only the app shows. */
  bodyOf(fields) {
    const { character_path: _, ...record } = writeOrder(fields);
    // The service may have a text as a price, such as "面议". It is sent back as it is: `findFault` refuses
    // typed texts.
    const unread = amounts.filter((key) => record[key] === null).map((key) => [key, fields[key]]);
    return { ...record, ...Object.fromEntries(unread) };
  },
  marksOf: ({ client_cn, date }) => [client_cn.trim(), date && formatMonthDayWeekday(date)],
  join: joinOrder,
};

/** New orders of one event are opened from its page. */
const nameOfNewDraft = (eventId = 0) => `new-${eventId}`;

const routeOfEvent = (eventId: number | undefined) =>
  eventId === undefined ? '/mini-apps/bookings' : `/mini-apps/bookings/events/${eventId}`;

function newOrder(route: OrderRoute, options: FormOptions): Partial<BookingOrderRecord> {
  const event = options.events.find(({ id }) => id === route.eventId);
  const { date = '', start = '' } = route;
  return {
    event_id: event?.id ?? null,
    date: isDay(date) ? date : (event?.startDate ?? ''),
    start_time: isClockTime(start) ? start : null,
  };
}
