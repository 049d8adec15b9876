import { computed, type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient, SessionOptions } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import type { JsonObject } from '../../values/json.ts';
import type { LastVisit } from '../startup/last-visit.ts';
import { type ArrangeStep, arrangeableIds, regroup } from './arranging.ts';
import {
  homeToolEntries,
  type MiniAppsLayout,
  type PageOrder,
  readMiniAppsLayout,
} from './mini-apps-layout.ts';

const path = '/api/app/v1/nav';

/** How the user has arranged the navigation bar and the page "更多". The service keeps it. */
export class NavLayoutState extends ScreenState {
  readonly #api: ApiClient;
  readonly #lastVisit: Pick<LastVisit, 'recall' | 'keep'> | undefined;
  readonly #layout = signal<MiniAppsLayout | undefined>(undefined);
  readonly layout: ReadonlySignal<MiniAppsLayout | undefined> = this.#layout;
  readonly homeTools = computed(() => this.#layout.value && homeToolEntries(this.#layout.value));
  /** The tools that the page "更多" showed last: it opens with them, and looks for new ones meanwhile. */
  lastCatalogue: readonly JsonObject[] | undefined;
  #changes: Promise<unknown> = Promise.resolve();
  #user = 0;

  /** With `lastVisit` it begins with the layout of that visit. */
  constructor(api: ApiClient, lastVisit?: Pick<LastVisit, 'recall' | 'keep'>) {
    super();
    this.#api = api;
    this.#lastVisit = lastVisit;
    const known = lastVisit?.recall('nav');
    if (known) this.#layout.value = readMiniAppsLayout(known);
    this.register(() => this.reset());
  }

  /** Someone else uses the app now; replies about the former user are dropped. */
  reset(): void {
    this.#user++;
    this.#layout.value = undefined;
    this.lastCatalogue = undefined;
  }

  /** After a failure the known layout stays. */
  async load(): Promise<void> {
    try {
      await this.#fetch({ clearSessionOnEnd: false });
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
    }
  }

  #fetch(options?: SessionOptions): Promise<MiniAppsLayout> {
    return this.#keep(this.#api.requestJson('GET', path, options));
  }

  async #keep(reply: Promise<JsonObject>): Promise<MiniAppsLayout> {
    const user = this.#user;
    const answer = await reply;
    const layout = readMiniAppsLayout(answer);
    if (user === this.#user) {
      this.#layout.value = layout;
      this.#lastVisit?.keep('nav', answer);
    }
    return layout;
  }

  /**
   * Changes go out one after another, and each is worked out on the layout as the service has it by then:
   * whole lists are sent, and those of an older layout would undo what was changed elsewhere since.
   * True when there was something to change.
   */
  change(build: (latest: MiniAppsLayout) => JsonObject | undefined): Promise<boolean> {
    const change = this.#changes.then(async () => {
      const body = build(await this.#fetch());
      if (body) await this.#keep(this.#api.requestJson('POST', path, { body }));
      return body !== undefined;
    });
    this.#changes = change.catch(() => {});
    return change;
  }

  /** One change from a tile's menu. */
  changePage(step: ArrangeStep): Promise<boolean> {
    return this.#arrange((layout) => step(layout, arrangeableIds(layout)));
  }

  /** All that was changed in the arranging sheet. */
  arrangePage(steps: readonly ArrangeStep[]): Promise<boolean> {
    return this.#arrange((layout) => {
      const rows = arrangeableIds(layout);
      return steps.reduce<PageOrder>((lists, step) => regroup(step(lists, rows)), regroup(layout));
    });
  }

  #arrange(arrange: (layout: MiniAppsLayout) => PageOrder): Promise<boolean> {
    return this.change((latest) => ({ layout: listsOf(arrange(latest)) }));
  }

  resetPage(): Promise<boolean> {
    return this.change(() => ({ reset: ['layout'] }));
  }

  resetSlots(): Promise<boolean> {
    return this.change(() => ({ reset: ['slots'] }));
  }

  /** Puts an entry into a cell of the navigation bar; one that has a cell already changes places. */
  putIntoSlot(index: number, id: string): Promise<boolean> {
    return this.change(({ slots }) => {
      const ids = slots.map((slot) => slot.id);
      const before = ids[index];
      if (before === undefined || before === id) return undefined;
      return { slots: ids.map((other, at) => (at === index ? id : other === id ? before : other)) };
    });
  }
}

function listsOf({ order, pinned, hidden }: PageOrder): JsonObject {
  const inOrder = (ids: readonly string[]) => [
    ...order.filter((id) => ids.includes(id)),
    ...ids.filter((id) => !order.includes(id)),
  ];
  return { order, pinned: inOrder(pinned), hidden: inOrder(hidden) };
}
