import { computed, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { padTwoDigits } from '../../values/days.ts';
import type { CalendarApi } from './calendar-api.ts';
import { type CalendarSettings, type ReminderChoice, usualSettings } from './calendar-settings.ts';
import { KeptSettings } from './kept-settings.ts';

/** When the service reminds of deliveries and shoots. Each change is saved at once. */
export class CalendarReminders extends KeptSettings<CalendarSettings> {
  readonly #api: CalendarApi;
  /** Choices of the user that the service has not confirmed yet. They go over the settings. */
  readonly #chosen = signal<Partial<ReminderChoice>>({});
  #isSaving = false;

  constructor(api: CalendarApi) {
    super();
    this.#api = api;
  }

  protected fetch(): Promise<CalendarSettings> {
    return this.#api.fetchCalendarSettings();
  }

  readonly choice = computed<ReminderChoice>(() => {
    const { deliverDaysBefore, shootReminder } = this.settings.value ?? usualSettings;
    return { deliverDaysBefore, shootReminder, ...this.#chosen.value };
  });

  /** The days that can be chosen, from the fewest to the most. */
  readonly dayChoices = computed(() => {
    const { leastDays, mostDays } = this.settings.value ?? usualSettings;
    return Array.from({ length: Math.max(1, mostDays - leastDays + 1) }, (_, index) => leastDays + index);
  });

  readonly shootHour = computed(() => `${padTwoDigits((this.settings.value ?? usualSettings).shootHour)}:00`);

  remindBeforeDelivery(deliverDaysBefore: number): Promise<void> {
    return this.#save({ deliverDaysBefore });
  }

  remindBeforeShoot(shootReminder: boolean): Promise<void> {
    return this.#save({ shootReminder });
  }

  /**
   * One change at a time, always with both newest values: the service stores them together, and another phone may
   * have changed the one that is not chosen here.
   */
  async #save(change: Partial<ReminderChoice>): Promise<void> {
    this.#chosen.value = { ...this.#chosen.value, ...change };
    if (this.#isSaving) return;
    this.#isSaving = true;
    try {
      for (let sent: Partial<ReminderChoice> | undefined; sent !== this.#chosen.value; ) {
        this.show(await this.fetch());
        sent = this.#chosen.value;
        await this.#send(this.choice.value);
      }
      if (this.isShown) showSnackMessage('提醒设置已保存');
    } catch (error) {
      const isExpected = error instanceof ApiError;
      if (this.isShown) showSnackMessage(isExpected ? error.message : '操作失败，请稍后重试');
      if (!isExpected) throw error;
    } finally {
      this.#isSaving = false;
      this.#chosen.value = {};
    }
  }

  #send(choice: ReminderChoice): Promise<void> {
    return this.change(
      () => this.#api.saveCalendarSettings(choice, this.settings.value),
      (now) =>
        now.deliverDaysBefore === choice.deliverDaysBefore && now.shootReminder === choice.shootReminder,
    );
  }
}
