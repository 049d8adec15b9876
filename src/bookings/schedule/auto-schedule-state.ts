import { batch, computed, type ReadonlySignal, type Signal, signal } from '@preact/signals';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, asJsonMapList, asStringList, jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import type { FirstSave } from '../../state/first-save.ts';
import { generalFailure } from '../../state/page-state.ts';
import type { SaveState } from '../../state/save-queue.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { readSlots } from './clock-slots.ts';
import { allSlots, GuestChoice } from './guest-choice.ts';
import type { ScheduleApi, ScheduleDraft } from './schedule-api.ts';
import type { ScheduleDrafts } from './schedule-drafts.ts';
import { SlotPlan } from './slot-plan.ts';
import { saveNewTemplates, templateIdOf } from './slot-template.ts';

interface AutoScheduleOptions {
  readonly api: ScheduleApi;
  readonly drafts: ScheduleDrafts;
  readonly event: JsonObject;
  /** The event's orders as they are now: other phones add to them while the sheet is open. */
  readonly bookings: ReadonlySignal<readonly JsonObject[]>;
  /** The day to begin with; any other text takes the first. */
  readonly initialDay: string;
}

export const eventIdOfItem = (event: JsonObject): number => jsonIntOrNull(event.event_id) ?? 0;

/** Hands out the appointment times of one day of an event. The service finds the arrangement. */
export class AutoScheduleState extends ScreenState {
  readonly #options: AutoScheduleOptions;
  readonly #selectedDay: Signal<string>;
  readonly selectedDay: ReadonlySignal<string>;
  readonly #loading = signal(true);
  readonly loading: ReadonlySignal<boolean> = this.#loading;
  readonly #loadError = signal('');
  /** Why the day cannot be edited: it must not replace a draft that was never seen. */
  readonly loadError: ReadonlySignal<string> = this.#loadError;
  readonly #isEdited = signal(false);
  readonly #preview = signal<JsonObject | undefined>(undefined);
  readonly preview: ReadonlySignal<JsonObject | undefined> = this.#preview;
  readonly #running = signal<'' | 'preview' | 'apply'>('');
  readonly running: ReadonlySignal<'' | 'preview' | 'apply'> = this.#running;
  readonly #templates = signal<readonly JsonObject[]>([]);
  readonly templates: ReadonlySignal<readonly JsonObject[]> = this.#templates;
  readonly #selectedTemplateId = signal<number | undefined>(undefined);
  readonly selectedTemplateId: ReadonlySignal<number | undefined> = this.#selectedTemplateId;
  readonly #newTemplates: FirstSave<JsonObject>;
  /** How many other arrangements were asked for since the first. */
  #variant = 0;

  /** The event's days. */
  readonly dates: readonly string[];
  readonly plan = new SlotPlan(() => this.#queueDraftSave());
  /** Written by its input. */
  readonly templateName = signal('');

  constructor(options: AutoScheduleOptions) {
    super();
    const { event, initialDay } = options;
    const dates = asStringList(event.dates);
    this.#options = options;
    this.dates = dates.length > 0 ? dates : [textOrEmpty(event.start_date)];
    this.#selectedDay = signal(this.dates.includes(initialDay) ? initialDay : this.dates[0]!);
    this.selectedDay = this.#selectedDay;
    this.#newTemplates = saveNewTemplates(options.api);
    // With many guests the line for errors is far from most buttons.
    this.register(this.errorText.subscribe((message) => showSnackMessage(message)));
  }

  readonly saveState = computed<SaveState | 'invalid'>(() => {
    if (!this.plan.slotsAreValid.value) return 'invalid';
    return this.#isEdited.value ? this.#options.drafts.state.value : '';
  });

  readonly canPreview = computed(
    () => !this.#loading.value && this.plan.slots.value.length > 0 && this.plan.hasGuests.value,
  );

  /** Orders that take place on the day, or on no day yet. */
  get ordersForDay(): readonly JsonObject[] {
    return this.#options.bookings.value.filter((order) => {
      const date = textOrEmpty(order.date);
      return jsonIntOrNull(order.status) !== 8 && (date === '' || date === this.#selectedDay.value);
    });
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
        this.#loading.value = false;
      });
    } catch (error) {
      const isExpected = error instanceof ApiError;
      this.#loadError.value = isExpected ? error.message : generalFailure;
      if (!isExpected) throw error;
    }
  }

  #open(draft: JsonObject): void {
    const slots = readSlots(draft.slots);
    const choices = draft.saved === true ? asJsonMap(draft.choices) : undefined;
    const guests = this.ordersForDay.map((order) => guestOf(order, slots.length, choices));
    this.plan.open(slots, guests);
    this.#options.drafts.show(this.#draft());
  }

  changeDay(day: string): void {
    if (day === this.#selectedDay.value) return;
    // What was typed for the day before goes out first, under its own date.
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

  /** A preview belongs to the slots and choices for which it was asked. */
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
      const avoid = another && shown?.ok_assign === true ? slotsByGuest(shown) : undefined;
      const seed = another ? this.#variant + 1 : 0;
      const request = { ...this.#draft(), seed, ...(avoid && { avoid }) };
      const reply = await this.newest('preview', (signal) =>
        this.#options.api.previewAutoSchedule(eventIdOfItem(this.#options.event), request, signal),
      );
      if (!reply) return;
      this.#variant = seed;
      this.#preview.value = reply;
    });
  }

  /** The user is back: another phone may have planned the same day. */
  async comeBack(): Promise<void> {
    if (this.busy.peek() || this.#loading.peek()) return;
    this.#showNews(await this.newestIfAny('draft', this.#fetchNews));
  }

  /** An arrangement is made of what the day holds now: another phone may have changed it. */
  async #followDay(): Promise<void> {
    this.#showNews(await this.newest('draft', this.#fetchNews));
  }

  readonly #fetchNews = (signal: AbortSignal) =>
    this.#options.drafts.follow(this.#selectedDay.peek(), signal);

  #showNews(draft: JsonObject | undefined): void {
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
    const assignment = asJsonMapList(preview.assignment).map((item) => ({
      booking_id: jsonIntOrNull(item.booking_id) ?? null,
      start_time: textOrEmpty(item.start_time),
      end_time: textOrEmpty(item.end_time),
    }));
    return this.#act('apply', async () => {
      const { api, event } = this.#options;
      try {
        const reply = await api.applyAutoSchedule(
          eventIdOfItem(event),
          textOrEmpty(preview.date),
          assignment,
        );
        const count = Array.isArray(reply.updated) ? reply.updated.length : 0;
        showSnackMessage(`已写入 ${count} 单的时间`);
      } finally {
        // A lost answer does not say that nothing was written.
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

  /** Without them the slots are laid out by hand. */
  async loadTemplates(): Promise<void> {
    const { api } = this.#options;
    const reply = await this.newestIfAny('templates', (signal) => api.fetchSlotTemplates(signal));
    if (reply) this.#templates.value = asJsonMapList(reply.templates);
  }

  selectTemplate(id: number | undefined): void {
    this.#selectedTemplateId.value = id;
  }

  get #selectedTemplate(): JsonObject | undefined {
    const id = this.#selectedTemplateId.value;
    if (id === undefined) return undefined;
    return this.#templates.value.find((template) => templateIdOf(template) === id);
  }

  async applyTemplate(): Promise<void> {
    const template = this.#selectedTemplate;
    if (template && (await this.#mayDropPicks('套用'))) this.plan.replaceSlots(readSlots(template.slots));
  }

  async clearSlots(): Promise<void> {
    if (await this.#mayDropPicks('清空')) this.plan.replaceSlots([]);
  }

  /** Who can come when was asked of each guest: that is not lost by a slip. */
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
      const template = await this.#newTemplates.send({ name, slots: this.plan.slots.value });
      this.#templates.value = [...this.#templates.value, template];
      if (this.templateName.value.trim() === name) this.templateName.value = '';
    });
    if (isDone) showSnackMessage('已存为模板');
  }

  async deleteTemplate(): Promise<void> {
    const template = this.#selectedTemplate;
    if (!template) return;
    const isMeant = await showConfirmDialog({
      message: `删除模板“${textOrEmpty(template.name)}”？`,
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'as-template-delete-ok',
    });
    if (!isMeant) return;
    await this.run(async () => {
      await this.#options.api.deleteSlotTemplate(templateIdOf(template) ?? 0);
      this.#templates.value = this.#templates.value.filter((other) => other !== template);
      this.#selectedTemplateId.value = undefined;
    });
  }

  /** How a conflict calls the guest of an order, of whichever day. */
  clientNameForBooking(id: unknown): string {
    const wanted = jsonIntOrNull(id);
    const order = this.#options.bookings.value.find(
      (booking) => jsonIntOrNull(booking.booking_id) === wanted,
    );
    return order ? textOrEmpty(order.client_cn) || '（未填 CN）' : textOrEmpty(id);
  }

  /** Sends at once what is not saved yet. */
  sendDraft(): void {
    void this.#options.drafts.flush();
  }

  override close(): void {
    if (this.isShown) this.sendDraft();
    super.close();
  }
}

function guestOf(order: JsonObject, slotCount: number, choices: JsonObject | undefined): GuestChoice {
  const key = String(jsonIntOrNull(order.booking_id) ?? null);
  const stored = choices?.[key];
  const picks = Array.isArray(stored)
    ? stored.map((slot) => jsonIntOrNull(slot) ?? -1).filter((slot) => slot >= 0 && slot < slotCount)
    : allSlots(slotCount);
  return new GuestChoice(order, !choices || key in choices, picks);
}

function slotsByGuest(preview: JsonObject): Readonly<Record<string, number | null>> {
  const items = asJsonMapList(preview.assignment);
  return Object.fromEntries(
    items.map((item) => [String(jsonIntOrNull(item.booking_id) ?? null), jsonIntOrNull(item.slot) ?? null]),
  );
}
