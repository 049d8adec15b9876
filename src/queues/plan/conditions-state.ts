import { computed, effect, type ReadonlySignal, signal, untracked } from '@preact/signals';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { PlansApi } from '../plans-api.ts';
import type { Conditions } from './conditions.ts';

type Query = Readonly<Record<string, string>>;

/** The service's reply for one day and place: the conditions, or the error. */
interface Answer {
  readonly query: string;
  readonly conditions?: Conditions;
  readonly error?: string;
}

/** Weather, sun and advice for the day and place in the form. They are asked for anew when one of the two changes. */
export class ConditionsState extends ScreenState {
  readonly #api: PlansApi;
  readonly #query: ReadonlySignal<string>;
  readonly #answer = signal<Answer | undefined>(undefined);
  /** The reply, if it is for the present day and place: conditions of another day must not show. */
  readonly #fitting = computed(() =>
    this.#answer.value?.query === this.#query.value ? this.#answer.value : undefined,
  );
  readonly conditions = computed(() => this.#fitting.value?.conditions);
  /** Why the conditions did not load; empty while they are loading. */
  readonly loadError = computed(() => this.#fitting.value?.error ?? '');

  /** `query` is `undefined` until the plan has loaded. */
  constructor(api: PlansApi, query: ReadonlySignal<Query | undefined>) {
    super();
    this.#api = api;
    this.#query = computed(() => JSON.stringify(query.value) ?? '');
    this.register(
      effect(() => {
        if (this.#query.value) untracked(() => void this.load());
      }),
    );
  }

  async load(): Promise<void> {
    const query = this.#query.peek();
    this.#answer.value = undefined;
    try {
      const conditions = await this.newest('conditions', (signal) =>
        this.#api.fetchConditions(JSON.parse(query), signal),
      );
      if (conditions) this.#answer.value = { query, conditions };
    } catch (error) {
      const message = error instanceof ApiError ? error.message : '';
      this.#answer.value = { query, error: message || '拍摄条件暂时读不到，不影响保存。' };
      if (!(error instanceof ApiError)) throw error;
    }
  }
}
