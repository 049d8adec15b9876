/*
 * Suggests client names for the name field of the order form. Typing writes the name to the form
 * at once and plans a request for after a short pause; the reply fills a private list. What is
 * shown is computed from that list, the focus and the typed name. Choosing a name fills the field
 * and empties the list.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { OrderForm } from './order-form.ts';
import type { OrdersApi } from './orders-api.ts';

const pauseMs = 250;
const mostNames = 16;

/** Offers the names of earlier clients while one is typed. */
export class ClientNames extends ScreenState {
  readonly #api: OrdersApi;
  readonly #form: OrderForm;
  readonly #names = signal<readonly string[]>([]);
  readonly #hasFocus = signal(false);
  /**
   * Set as soon as a request is planned, so that only the first focus asks by itself; after that,
   * typing does.
   */
  #wasAsked = false;
  #timer: ReturnType<typeof setTimeout> | undefined;

  /** Empty while the input has no focus. */
  readonly offered: ReadonlySignal<readonly string[]> = computed(() => {
    const typed = this.#form.fields.client_cn.value.trim();
    if (!this.#hasFocus.value) return [];
    // The typed name is dropped before the cut, so it doesn't use up one of the places.
    return this.#names.value.filter((name) => name !== typed).slice(0, mostNames);
  });

  constructor(api: OrdersApi, form: OrderForm) {
    super();
    this.#api = api;
    this.#form = form;
    this.register(() => clearTimeout(this.#timer));
  }

  focus(hasFocus: boolean): void {
    this.#hasFocus.value = hasFocus;
    if (hasFocus && !this.#wasAsked) this.#askSoon();
  }

  type(name: string): void {
    this.#form.change('client_cn', name);
    this.#askSoon();
  }

  choose(name: string): void {
    this.#form.change('client_cn', name);
    // `#wasAsked` stays true, so coming back to the field offers nothing until the user types
    // again.
    this.#names.value = [];
    // Cancels requests under way: their names would cover the next fields again.
    clearTimeout(this.#timer);
    void this.newest('names', async () => undefined);
  }

  #askSoon(): void {
    this.#wasAsked = true;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.#fetchClientSuggestions(), pauseMs);
  }

  async #fetchClientSuggestions(): Promise<void> {
    // Read when the pause is over, not when it began, so the request carries the latest text. An
    // empty name is asked for as well, as on a first focus.
    const query = this.#form.all.value.client_cn.trim();
    try {
      const names = await this.newest('names', (signal) => this.#api.fetchClientNames(query, signal));
      if (names) this.#names.value = names;
    } catch (error) {
      // After a failed request the form works without suggestions.
      if (!(error instanceof ApiError)) throw error;
    }
  }
}
