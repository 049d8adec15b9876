import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull } from '../../net/json.ts';
import { padTwoDigits } from '../../state/days.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { CalendarApi } from './calendar-api.ts';

interface Choice {
  readonly deliverDaysBefore: number;
  readonly shootReminder: boolean;
}

/** When the service reminds of deliveries and shoots. Each change is saved at once. */
export class CalendarReminders extends ScreenState {
  readonly #api: CalendarApi;
  readonly #settings = signal<JsonObject | undefined>(undefined);
  /** Nothing until the service has told them. */
  readonly settings: ReadonlySignal<JsonObject | undefined> = this.#settings;
  /** Newer than the settings, and not confirmed yet. */
  readonly #chosen = signal<Choice | undefined>(undefined);
  #isSaving = false;

  constructor(api: CalendarApi) {
    super();
    this.#api = api;
  }

  readonly choice = computed<Choice>(() => {
    const settings = this.#settings.value ?? {};
    const stored = {
      deliverDaysBefore: jsonIntOrNull(settings.deliver_days_before) ?? 3,
      shootReminder: settings.shoot_reminder === true,
    };
    return this.#chosen.value ?? stored;
  });

  /** The days that can be chosen, from the fewest to the most. */
  readonly dayChoices = computed(() => {
    const least = jsonIntOrNull(this.#settings.value?.days_min) ?? 0;
    const most = jsonIntOrNull(this.#settings.value?.days_max) ?? 14;
    return Array.from({ length: Math.max(1, most - least + 1) }, (_, index) => least + index);
  });

  readonly shootHour = computed(
    () => `${padTwoDigits(jsonIntOrNull(this.#settings.value?.shoot_hour) ?? 20)}:00`,
  );

  show(settings: JsonObject): void {
    this.#settings.value = settings;
  }

  remindBeforeDelivery(deliverDaysBefore: number): Promise<void> {
    return this.#save({ ...this.choice.value, deliverDaysBefore });
  }

  remindBeforeShoot(shootReminder: boolean): Promise<void> {
    return this.#save({ ...this.choice.value, shootReminder });
  }

  /** One request at a time, always with both newest values: the service stores them together. */
  async #save(choice: Choice): Promise<void> {
    this.#chosen.value = choice;
    if (this.#isSaving) return;
    this.#isSaving = true;
    try {
      for (let sent: Choice | undefined; sent !== this.#chosen.value; ) {
        sent = this.#chosen.value!;
        const reply = await this.#api.saveCalendarSettings(sent.deliverDaysBefore, sent.shootReminder);
        this.#settings.value = { ...this.#settings.value, ...asJsonMap(reply.settings) };
      }
      if (this.isShown) showSnackMessage('提醒设置已保存');
    } catch (error) {
      const isExpected = error instanceof ApiError;
      if (this.isShown) showSnackMessage(isExpected ? error.message : '操作失败，请稍后重试');
      if (!isExpected) throw error;
    } finally {
      this.#isSaving = false;
      this.#chosen.value = undefined;
    }
  }
}
