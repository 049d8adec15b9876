import { type ReadonlySignal, signal } from '@preact/signals';
import { ScreenState } from '../../state/screen-state.ts';
import type { LedgerEvent } from '../common/ledger-event.ts';
import type { EventsApi } from './events-api.ts';

/** "busy" hides the clients' names, "cn" shows them. */
export type SheetMode = 'busy' | 'cn';

/** The schedule of one day of an event, as a text to post. */
export class BookingSheetExportState extends ScreenState {
  readonly eventId: number;
  readonly dates: readonly string[];
  readonly #api: EventsApi;
  readonly #day = signal('');
  readonly day: ReadonlySignal<string> = this.#day;
  readonly #mode = signal<SheetMode>('busy');
  readonly mode: ReadonlySignal<SheetMode> = this.#mode;
  readonly #text = signal<string | undefined>(undefined);
  /** `undefined` until the text for the chosen day and mode was made. */
  readonly text: ReadonlySignal<string | undefined> = this.#text;

  constructor(api: EventsApi, event: LedgerEvent, initialDay: string) {
    super();
    this.#api = api;
    this.eventId = event.id;
    this.dates = event.dates;
    this.#day.value = this.dates.includes(initialDay) ? initialDay : (this.dates[0] ?? '');
  }

  setDay(day: string): void {
    this.#day.value = day;
    this.#dropText();
  }

  setMode(mode: SheetMode): void {
    this.#mode.value = mode;
    this.#dropText();
  }

  /** Also cancels a request under way: its text may have names, which must not appear under "busy". */
  #dropText(): void {
    this.#text.value = undefined;
    void this.newest('text', async () => {});
  }

  async generateText(): Promise<void> {
    await this.run(async () => {
      const text = await this.newest('text', (signal) =>
        this.#api.fetchEventSheet(this.eventId, this.#day.value, this.#mode.value, signal),
      );
      if (text !== undefined) this.#text.value = text;
    });
  }
}
