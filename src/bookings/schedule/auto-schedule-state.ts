import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { onChange } from '../../state/on-change.ts';
import { generalFailure } from '../../state/page-state.ts';
import type { SaveState } from '../../state/saving/save-queue.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { LedgerEvent } from '../common/ledger-event.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { clientOf, isCancelled, type ListedOrder } from '../common/listed-order.ts';
import { allSlots } from './clock-slots.ts';
import { GuestChoice } from './guest-choice.ts';
import type { ScheduleApi } from './schedule-api.ts';
import type { ScheduleDrafts } from './schedule-drafts.ts';
import type { KeptDraft, ScheduleDraft, SchedulePreview, SlotTemplate } from './schedule-records.ts';
import { SlotPlan } from './slot-plan.ts';
import { templateSaver } from './slot-template.ts';

interface AutoScheduleOptions {
  readonly api: ScheduleApi;
  readonly drafts: ScheduleDrafts;
  readonly event: LedgerEvent;
  /** The event's orders, which may change while the sheet is open. */
  readonly bookings: ReadonlySignal<readonly ListedOrder[]>;
  /** Loads the same orders from the service. */
  readonly fetchBookings: (signal?: AbortSignal) => Promise<readonly ListedOrder[]>;
  /** The day to begin with; the first where this is none of the event's days. */
  readonly initialDay: string;
}

/** Assigns the guests of one day of an event to time slots. The service works out the assignment. */
export class AutoScheduleState extends ScreenState {
  readonly #options: AutoScheduleOptions;
  readonly #selectedDay: Signal<string>;
  readonly selectedDay: ReadonlySignal<string>;
  readonly #loading = signal(true);
  readonly loading: ReadonlySignal<boolean> = this.#loading;
  readonly #loadError = signal('');
  /** Why the draft did not load. The day can't be edited then: saving would overwrite the draft unseen. */
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #isEdited = signal(false);
  readonly #preview = signal<SchedulePreview | undefined>(undefined);
  readonly preview: ReadonlySignal<SchedulePreview | undefined> = this.#preview;
  readonly #running = signal<'' | 'preview' | 'apply'>('');
  readonly running: ReadonlySignal<'' | 'preview' | 'apply'> = this.#running;
  readonly #templates = signal<readonly SlotTemplate[]>([]);
  readonly templates: ReadonlySignal<readonly SlotTemplate[]> = this.#templates;
  readonly #selectedTemplateId = signal<number | undefined>(undefined);
  readonly selectedTemplateId: ReadonlySignal<number | undefined> = this.#selectedTemplateId;
  readonly #saveTemplate: ReturnType<typeof templateSaver>;
  /** The orders for which the preview was made. */
  #arranged: readonly ListedOrder[] = [];
  /** How many times the user has asked for another arrangement. */
  #variant = 0;

  /** The event's days. */
  readonly dates: readonly string[];
  readonly plan = new SlotPlan(() => this.#queueDraftSave());
  /** Written by its input. */
  readonly templateName = signal('');

  constructor(options: AutoScheduleOptions) {
    super();
    const { event, initialDay } = options;
    this.#options = options;
    this.dates = event.dates.length > 0 ? event.dates : [event.startDate];
    this.#selectedDay = signal(this.dates.includes(initialDay) ? initialDay : this.dates[0]!);
    this.selectedDay = this.#selectedDay;
    this.#saveTemplate = templateSaver(this, options.api);
    // A message as well: with many guests the error text is far from most buttons.
    this.register(this.errorText.subscribe((message) => showSnackMessage(message)));
    this.register(onChange(options.bookings, (orders) => this.#followOrders(orders)));
  }

  readonly saveState = computed<SaveState | 'invalid'>(() => {
    if (!this.plan.slotsAreValid.value) return 'invalid';
    return this.#isEdited.value ? this.#options.drafts.state.value : '';
  });

  readonly canPreview = computed(
    () =>
      !this.#loading.value &&
      this.plan.slots.value.length > 0 &&
      this.guests.value.some(({ included }) => included.value),
  );

  get ordersForDay(): readonly ListedOrder[] {
    return this.#ofDay(this.#options.bookings.value);
  }

  /** Who comes on this day. The plan keeps the picks of those whom another phone has cancelled or moved since. */
  readonly guests = computed(() => {
    const coming = new Set(this.ordersForDay.map(({ id }) => String(id)));
    return this.plan.guests.value.filter(({ key }) => coming.has(key));
  });

  /** Orders on the selected day, and those without a date. */
  #ofDay(orders: readonly ListedOrder[]): readonly ListedOrder[] {
    const days = ['', this.#selectedDay.value];
    return orders.filter((order) => !isCancelled(order) && days.includes(order.date));
  }

  async loadDraft(): Promise<void> {
    const day = this.#selectedDay.value;
    batch(() => {
      this.#loading.value = true;
      this.#loadError.value = '';
      this.#isEdited.value = false;
      this.#dropPreview();
      this.#variant = 0;
    });
    try {
      const draft = await this.newest('draft', (signal) => this.#options.drafts.load(day, signal));
      if (!draft) return;
      batch(() => {
        this.#open(draft);
        this.#isEdited.value = this.#options.drafts.isWaiting(day);
        this.#loading.value = false;
      });
    } catch (error) {
      const isExpected = error instanceof ApiError;
      this.#loadError.value = isExpected ? error.message : generalFailure;
      if (!isExpected) throw error;
    }
  }

  #open({ slots, choices, isSaved }: KeptDraft): void {
    const everySlot = allSlots(slots.length);
    const guests = this.ordersForDay.map((order) => {
      const picks = choices[order.id];
      return new GuestChoice(order, !isSaved || picks !== undefined, picks ?? everySlot);
    });
    this.plan.open(slots, guests);
    this.#options.drafts.show(this.#draft());
  }

  changeDay(day: string): void {
    if (day === this.#selectedDay.value) return;
    // Changes for the former day are sent before the date changes.
    this.sendDraft();
    this.#selectedDay.value = day;
    void this.loadDraft();
  }

  #queueDraftSave(): void {
    this.#dropPreview();
    this.#isEdited.value = true;
    this.#options.drafts.saveSoon(this.#draft());
  }

  #draft(): ScheduleDraft {
    return { date: this.#selectedDay.value, slots: this.plan.slots.value, choices: this.plan.choices };
  }

  /** After a change of slots or choices the preview no longer fits, nor does one that is loading. */
  #dropPreview(): void {
    this.#preview.value = undefined;
    void this.newest('preview', async () => undefined);
  }

  /** Asks for an arrangement, or for another one than is shown. */
  async runPreview(another = false): Promise<void> {
    await this.#act('preview', async () => {
      await this.#followDay();
      if (this.#loading.peek()) return;
      const shown = this.#preview.value;
      const avoid = another && shown?.isComplete ? slotsByGuest(shown) : undefined;
      const seed = another ? this.#variant + 1 : 0;
      const request = { ...this.#draft(), seed, ...(avoid && { avoid }) };
      const arranged = this.ordersForDay;
      const reply = await this.newest('preview', (signal) =>
        this.#options.api.previewAutoSchedule(this.#options.event.id, request, signal),
      );
      if (!reply) return;
      this.#variant = seed;
      this.#arranged = arranged;
      this.#preview.value = reply;
    });
  }

  /** The user is back: another phone may have planned the same day, or agreed on a time. */
  async comeBack(): Promise<void> {
    if (this.busy.peek() || this.#loading.peek()) return;
    void this.loadTemplates();
    const { bookings, fetchBookings } = this.#options;
    const [draft, orders] = await Promise.all([
      this.newestIfAny('draft', this.#fetchNews),
      this.newestIfAny('orders', fetchBookings),
    ]);
    this.#showNews(draft);
    // Tells the page behind this sheet, whose orders are shown here too.
    if (orders && JSON.stringify(orders) !== JSON.stringify(bookings.peek())) tellLedgerChanged();
  }

  #followOrders(orders: readonly ListedOrder[]): void {
    this.plan.showOrders(orders);
    if (!this.#loading.peek()) this.plan.addGuests(this.#ofDay(orders));
    const preview = this.#preview.peek();
    if (preview && !this.#isFor(preview, orders)) this.#dropPreview();
  }

  /** Whether the preview still fits. Orders may have its times already, if the reply to `apply` was lost. */
  #isFor({ appointments }: SchedulePreview, orders: readonly ListedOrder[]): boolean {
    const timeOf = ({ date, startTime, endTime }: ListedOrder) => `${date} ${startTime} ${endTime}`;
    const before = new Map(this.#arranged.map((order) => [order.id, timeOf(order)]));
    const day = this.#selectedDay.peek();
    const given = new Map(appointments.map((guest) => [guest.id, timeOf({ ...guest, date: day })]));
    const now = this.#ofDay(orders);
    // A new order without a time takes no slot from anyone.
    const isKnown = (order: ListedOrder) =>
      [before.get(order.id), given.get(order.id)].includes(timeOf(order)) ||
      (!before.has(order.id) && !order.startTime);
    return this.#arranged.every(({ id }) => now.some((order) => order.id === id)) && now.every(isKnown);
  }

  /** Loads what another phone has changed in the plan of the day. */
  async #followDay(): Promise<void> {
    this.#showNews(await this.newest('draft', this.#fetchNews));
  }

  readonly #fetchNews = (signal: AbortSignal) => {
    const guests = new Set(this.ordersForDay.map(({ id }) => String(id)));
    return this.#options.drafts.follow(this.#selectedDay.peek(), guests, signal);
  };

  #showNews(draft: KeptDraft | undefined): void {
    if (!draft) return;
    batch(() => {
      this.#dropPreview();
      this.#open(draft);
    });
  }

  /** Writes the previewed times into the orders; true when the sheet may close. */
  applyPreview(): Promise<boolean> {
    const preview = this.#preview.value;
    if (!preview) return Promise.resolve(false);
    return this.#act('apply', async () => {
      const { api, event, fetchBookings } = this.#options;
      try {
        if (!this.#isFor(preview, await fetchBookings())) {
          this.#dropPreview();
          throw new ApiError(0, 'arrived', '有单子刚在别处改过，请重新分配。');
        }
        showSnackMessage(`已写入 ${await api.applyAutoSchedule(event.id, preview)} 单的时间`);
      } finally {
        // Also after a failure: when only the reply was lost, the times were written.
        tellLedgerChanged();
      }
    });
  }

  async #act(name: 'preview' | 'apply', action: () => Promise<void>): Promise<boolean> {
    return this.run(async () => {
      this.#running.value = name;
      try {
        await action();
      } finally {
        this.#running.value = '';
      }
    });
  }

  /** After a failure the sheet works without templates. */
  async loadTemplates(): Promise<void> {
    const { api } = this.#options;
    const templates = await this.newestIfAny('templates', (signal) => api.fetchSlotTemplates(signal));
    if (templates) this.#templates.value = templates;
  }

  selectTemplate(id: number | undefined): void {
    this.#selectedTemplateId.value = id;
  }

  get #selectedTemplate(): SlotTemplate | undefined {
    return this.#templates.value.find(({ id }) => id === this.#selectedTemplateId.value);
  }

  async applyTemplate(): Promise<void> {
    const template = this.#selectedTemplate;
    if (template && (await this.#mayDropPicks('套用'))) this.plan.replaceSlots(template.slots);
  }

  async clearSlots(): Promise<void> {
    if (await this.#mayDropPicks('清空')) this.plan.replaceSlots([]);
  }

  /** Asks before new slots delete what the user has set for each guest. */
  async #mayDropPicks(confirmLabel: string): Promise<boolean> {
    if (!this.plan.hasPicks) return true;
    const day = this.#selectedDay.peek();
    const isMeant = await showConfirmDialog({
      message: '每位客人勾过的时段会一起清掉，继续吗？',
      confirmLabel,
      danger: true,
      confirmTestId: 'as-drop-picks',
    });
    return isMeant && this.isShown && this.#selectedDay.peek() === day;
  }

  async saveTemplate(): Promise<void> {
    const name = this.templateName.value.trim();
    this.showError('');
    if (!name) return this.showError('请先填模板名。', this.templateName);
    const isDone = await this.run(async () => {
      const template = await this.#saveTemplate({ name, slots: this.plan.slots.value });
      this.#templates.value = [...this.#templates.value, template];
      if (this.templateName.value.trim() === name) this.templateName.value = '';
    });
    if (isDone) showSnackMessage('已存为模板');
  }

  async deleteTemplate(): Promise<void> {
    const template = this.#selectedTemplate;
    if (!template) return;
    const isMeant = await showConfirmDialog({
      message: `删除模板“${template.name}”？`,
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'as-template-delete-ok',
    });
    if (!isMeant) return;
    await this.run(async () => {
      await this.#options.api.deleteSlotTemplate(template.id);
      this.#templates.value = this.#templates.value.filter((other) => other !== template);
      this.#selectedTemplateId.value = undefined;
    });
  }

  /** The name of a guest in a conflict, whose order may be on another day. */
  clientNameForBooking(id: number): string {
    const order = this.#options.bookings.value.find((booking) => booking.id === id);
    return order ? clientOf(order) : String(id);
  }

  /** Saves waiting changes at once. */
  sendDraft(): void {
    void this.#options.drafts.flush();
  }

  override close(): void {
    if (this.isShown) this.sendDraft();
    super.close();
  }
}

const slotsByGuest = ({ appointments }: SchedulePreview): Readonly<Record<string, number | null>> =>
  Object.fromEntries(appointments.map(({ id, slot }) => [id, slot]));
