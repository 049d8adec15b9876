import { computed, signal } from '@preact/signals';
import { ApiError, type JsonObject } from '../../net/api-error.ts';
import { asJsonMap, jsonIntOrNull } from '../../net/json.ts';
import { padTwoDigits } from '../../state/days.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { CalendarApi } from './calendar-api.ts';
import { KeptSettings } from './kept-settings.ts';

interface Choice {
  readonly deliverDaysBefore: number;
  readonly shootReminder: boolean;
}

/** When the service reminds of deliveries and shoots. Each change is saved at once. */
export class CalendarReminders extends KeptSettings {
  readonly #api: CalendarApi;
  /** Newer than the settings, and not confirmed yet. */
  readonly #chosen = signal<Partial<Choice>>({});
  #isSaving = false;

  constructor(api: CalendarApi) {
    super();
    this.#api = api;
  }

  protected async fetch(): Promise<JsonObject> {
    return asJsonMap((await this.#api.fetchCalendarSettings()).settings);
  }

  readonly choice = computed<Choice>(() => ({
    ...storedChoice(this.settings.value ?? {}),
    ...this.#chosen.value,
  }));

  /** The days that can be chosen, from the fewest to the most. */
  readonly dayChoices = computed(() => {
    const least = jsonIntOrNull(this.settings.value?.days_min) ?? 0;
    const most = jsonIntOrNull(this.settings.value?.days_max) ?? 14;
    return Array.from({ length: Math.max(1, most - least + 1) }, (_, index) => least + index);
  });

  readonly shootHour = computed(
    () => `${padTwoDigits(jsonIntOrNull(this.settings.value?.shoot_hour) ?? 20)}:00`,
  );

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
  async #save(change: Partial<Choice>): Promise<void> {
    this.#chosen.value = { ...this.#chosen.value, ...change };
    if (this.#isSaving) return;
    this.#isSaving = true;
    try {
      for (let sent: Partial<Choice> | undefined; sent !== this.#chosen.value; ) {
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

  #send({ deliverDaysBefore, shootReminder }: Choice): Promise<void> {
    return this.change(
      async () => {
        const reply = await this.#api.saveCalendarSettings(deliverDaysBefore, shootReminder);
        return { ...this.settings.value, ...asJsonMap(reply.settings) };
      },
      (now) => {
        const stored = storedChoice(now);
        return stored.deliverDaysBefore === deliverDaysBefore && stored.shootReminder === shootReminder;
      },
    );
  }
}

const storedChoice = (settings: JsonObject): Choice => ({
  deliverDaysBefore: jsonIntOrNull(settings.deliver_days_before) ?? 3,
  shootReminder: settings.shoot_reminder === true,
});
