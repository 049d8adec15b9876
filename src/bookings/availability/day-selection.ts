import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { type FieldSignals, fillFields, readFields } from '../../state/field-signals.ts';
import { mayReplaceInput } from '../../state/form-state.ts';
import { hasChanges, mergeChanges } from '../../state/merge-changes.ts';
import { saveChanges } from '../../state/saving/save-changes.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { addDays } from '../../values/days.ts';
import { dayState } from '../common/ledger-codes.ts';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { sendChange } from '../common/send-change.ts';
import type { Availability, AvailabilityApi, DayMark, MarkedDay } from './availability-api.ts';
import { dayStates } from './day-states.ts';

const nothingSaid: DayMark = { state: 0, city: '', slot_note: '' };

/** The picked days, and the form for their mark. */
export class DaySelection extends ScreenState {
  /** Both texts are written by their inputs. */
  readonly city = signal('');
  readonly note = signal('');
  readonly #days = signal<ReadonlySet<string>>(new Set());
  readonly days: ReadonlySignal<ReadonlySet<string>> = this.#days;
  readonly #state = signal<number>(dayState.free);
  readonly state: ReadonlySignal<number> = this.#state;
  readonly #signals: FieldSignals<DayMark> = { state: this.#state, city: this.city, slot_note: this.note };
  readonly #api: AvailabilityApi;
  readonly #today: () => string;
  readonly #picked = new Map<string, ReadonlySignal<boolean>>();
  /** The first day of a stretch, after a long press. */
  #anchor: string | undefined;
  /** The day that was picked alone, with the mark that it had then. */
  #shown: { readonly day: string; readonly mark: DayMark } | undefined;
  /** What the form held before the user changed it. */
  #filled: DayMark = this.#typed;

  constructor(api: AvailabilityApi, today: () => string) {
    super();
    this.#api = api;
    this.#today = today;
  }

  get #typed(): DayMark {
    return readFields(this.#signals);
  }

  override get isUnsaved(): boolean {
    return this.#days.value.size > 0 && hasChanges(this.#typed, this.#filled);
  }

  /** A signal for each day, so that a tap redraws one cell instead of all months. */
  isPicked(day: string): ReadonlySignal<boolean> {
    const known = this.#picked.get(day) ?? computed(() => this.#days.value.has(day));
    this.#picked.set(day, known);
    return known;
  }

  longPressDay(day: string): void {
    this.#anchor = day;
    this.#days.value = new Set(this.#days.value).add(day);
  }

  /** `mark` is the day's present mark: a day that is picked alone fills the form with it. */
  tapDay(day: string, range: Availability['range'], mark: DayMark | undefined): void {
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
      if (days.size !== 1 || !days.has(day)) return;
      const before = this.#shown?.day;
      this.#shown = { day, mark: mark ?? nothingSaid };
      if (mark && day === before) this.#fill(mark);
      else if (mark) void this.#fillAnew(mark);
    });
  }

  /** Asks first whether changes that were made for another day may be replaced. */
  async #fillAnew(mark: DayMark): Promise<void> {
    if (!this.isUnsaved || (await mayReplaceInput(this))) this.#filled = this.#typed;
    this.#fill(mark);
  }

  /** Leaves alone the fields that the user has changed and not saved. */
  #fill(mark: DayMark): void {
    fillFields(this.#signals, mergeChanges(this.#typed, this.#filled, mark));
    this.#filled = mark;
  }

  /** Shows what another phone has changed in the mark of the single picked day. What was typed stays. */
  follow(marked: ReadonlyMap<string, MarkedDay>): void {
    const shown = this.#shown;
    const mark = shown && marked.get(shown.day)?.mark;
    if (!mark || this.busy.peek() || [...this.#days.peek()].join() !== shown.day) return;
    this.#fill(mark);
    this.#shown = { day: shown.day, mark };
  }

  /** The form keeps its values, for the next days that have no mark. */
  clearSelection(): void {
    this.#anchor = undefined;
    this.#days.value = new Set();
    this.#filled = this.#typed;
  }

  /** Back unpicks the days, and asks first if the form has unsaved changes. False when no day is picked. */
  answerBack(): boolean {
    if (this.#days.peek().size === 0 || this.busy.peek()) return false;
    if (!this.isUnsaved) this.clearSelection();
    else void mayReplaceInput(this).then((isMeant) => isMeant && this.#giveUp());
    return true;
  }

  /** Resets the form: the changes that were given up must not go into the next day. */
  #giveUp(): void {
    fillFields(this.#signals, this.#filled);
    this.clearSelection();
  }

  pickState(state: number): void {
    this.#state.value = state;
  }

  pickCity(city: string): void {
    this.city.value = city;
  }

  async applyToSelection(): Promise<void> {
    if (this.#days.value.size === 0) return;
    const days = [...this.#days.value].sort();
    const held = this.#typed;
    const typed = { ...held, city: held.city.trim(), slot_note: held.slot_note.trim() };
    let { state } = typed;
    const isDone = await this.run(async () => {
      state = await sendChange(this, this.#api.client, () => this.#save(days, typed));
      tellLedgerChanged();
    });
    if (!isDone) return;
    this.#filled = held;
    showSnackMessage(state === 0 ? '已清除' : `已设为“${dayStates.get(state)?.label}”`);
    // Days that were picked during the save stay picked.
    this.#days.value = new Set([...this.#days.value].filter((day) => !days.includes(day)));
  }

  /** Several days all get the mark of the form. A single one keeps what another phone has changed since. */
  #save(days: readonly string[], typed: DayMark): Promise<number> {
    const [day = '', ...others] = days;
    const shown = this.#shown;
    const write = async (mark: DayMark) => {
      await this.#api.saveAvailabilityDays(days, mark.state === 0 ? nothingSaid : mark, this.#today());
      return mark.state;
    };
    if (others.length > 0 || shown?.day !== day) return write(typed);
    return saveChanges({
      client: this.#api.client,
      typed,
      shown: shown.mark,
      read: () => this.#api.fetchDayMark(day, this.#today()),
      write,
    });
  }
}
