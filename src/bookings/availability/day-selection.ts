import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { JsonObject } from '../../net/api-error.ts';
import { jsonIntOrNull, textOrEmpty } from '../../net/json.ts';
import { addDays } from '../../state/days.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { sendChange } from '../common/send-change.ts';
import type { DayMark } from './availability-api.ts';
import { dayStates } from './day-states.ts';

interface DayRange {
  readonly start: string;
  readonly end: string;
}

/** The days that are picked, and what is to be said of them. */
export class DaySelection extends ScreenState {
  /** Both texts are written by their inputs. */
  readonly city = signal('');
  readonly note = signal('');
  readonly #days = signal<ReadonlySet<string>>(new Set());
  readonly days: ReadonlySignal<ReadonlySet<string>> = this.#days;
  readonly #state = signal(1);
  readonly state: ReadonlySignal<number> = this.#state;
  readonly #send: (mark: DayMark) => Promise<unknown>;
  readonly #picked = new Map<string, ReadonlySignal<boolean>>();
  /** The first day of a stretch, after a long press. */
  #anchor: string | undefined;

  constructor(send: (mark: DayMark) => Promise<unknown>) {
    super();
    this.#send = send;
  }

  /** Of one day alone: a tap redraws its cell, not the half year. */
  isPicked(day: string): ReadonlySignal<boolean> {
    const known = this.#picked.get(day) ?? computed(() => this.#days.value.has(day));
    this.#picked.set(day, known);
    return known;
  }

  longPressDay(day: string): void {
    this.#anchor = day;
    this.#days.value = new Set(this.#days.value).add(day);
  }

  /** `record` is what is said of the day now: picked alone, it fills the form. */
  tapDay(day: string, range: DayRange, record: JsonObject | undefined): void {
    const anchor = this.#anchor;
    this.#anchor = undefined;
    const days = new Set(this.#days.value);
    if (anchor !== undefined && anchor !== day) {
      const [first, last] = anchor < day ? [anchor, day] : [day, anchor];
      for (let next = first; next !== '' && next <= last; next = addDays(next, 1)) {
        if (next >= range.start && next <= range.end) days.add(next);
      }
      this.#days.value = days;
      return;
    }
    if (!days.delete(day)) days.add(day);
    batch(() => {
      this.#days.value = days;
      if (!record || days.size !== 1 || !days.has(day)) return;
      this.#state.value = jsonIntOrNull(record.state) ?? 1;
      this.city.value = textOrEmpty(record.city);
      this.note.value = textOrEmpty(record.slot_note);
    });
  }

  /** False when nothing was picked. */
  clearSelection(): boolean {
    const hadDays = this.#days.value.size > 0;
    this.#anchor = undefined;
    this.#days.value = new Set();
    return hadDays;
  }

  pickState(state: number): void {
    this.#state.value = state;
  }

  pickCity(city: string): void {
    this.city.value = city;
  }

  async applyToSelection(): Promise<void> {
    if (this.#days.value.size === 0) return;
    const state = this.#state.value;
    const days = [...this.#days.value].sort();
    const isDone = await this.run(async () => {
      const city = state === 0 ? '' : this.city.value.trim();
      const slot_note = state === 0 ? '' : this.note.value.trim();
      await sendChange(this, () => this.#send({ days, state, city, slot_note }));
      tellLedgerChanged();
    });
    if (!isDone) return;
    showSnackMessage(state === 0 ? '已清除' : `已设为“${dayStates.get(state)?.label}”`);
    // Days picked meanwhile wait for their own mark.
    this.#days.value = new Set([...this.#days.value].filter((day) => !days.includes(day)));
  }
}
