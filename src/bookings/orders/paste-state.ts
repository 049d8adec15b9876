import { type ReadonlySignal, signal } from '@preact/signals';
import { ScreenState } from '../../state/screen-state.ts';
import type { OrderForm } from './order-form.ts';
import type { OrdersApi } from './orders-api.ts';

/** Fills a new order from the message in which it was agreed. Nothing is saved by that. */
export class PasteState extends ScreenState {
  readonly #api: OrdersApi;
  readonly #form: OrderForm;
  readonly #today: () => string;
  readonly #text = signal('');
  readonly text: ReadonlySignal<string> = this.#text;
  readonly #notes = signal<readonly string[] | undefined>(undefined);
  /** Remarks on the last message, such as "character_ambiguous"; `undefined` before the first one. */
  readonly notes: ReadonlySignal<readonly string[] | undefined> = this.#notes;

  constructor(api: OrdersApi, form: OrderForm, today: () => string) {
    super();
    this.#api = api;
    this.#form = form;
    this.#today = today;
  }

  type(text: string): void {
    this.#text.value = text;
  }

  async parseAndFill(): Promise<void> {
    const text = this.#text.value;
    if (!text.trim()) return;
    await this.run(async () => {
      const eventId = this.#form.all.value.event_id;
      const message = await this.#api.parseBookingText(text, eventId, this.#today());
      if (!this.isShown) return;
      this.#form.fillFromText(message);
      this.#notes.value = message.notes;
    });
  }
}
