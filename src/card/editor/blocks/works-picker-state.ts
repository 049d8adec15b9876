import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../../app-scope.ts';
import { PagedList } from '../../../state/paged-list.ts';
import { ScreenState } from '../../../state/screen-state.ts';
import { type JsonObject, textOrEmpty } from '../../../values/json.ts';
import { CreatorApi } from '../creator-api.ts';

class WorksList extends PagedList<JsonObject, undefined, number> {
  /** A work published meanwhile shifts the pages, so the next page may repeat works: they are left out. */
  protected override join(held: readonly JsonObject[], more: readonly JsonObject[]): readonly JsonObject[] {
    const known = new Set(held.map(({ image_id }) => textOrEmpty(image_id)));
    return [...held, ...more.filter(({ image_id }) => !known.has(textOrEmpty(image_id)))];
  }
}

export class WorksPickerState extends ScreenState {
  readonly #most: number;
  readonly list: PagedList<JsonObject, undefined, number>;
  readonly #chosen = signal<readonly string[]>([]);
  /** The ids in the order in which they were chosen. */
  readonly chosen: ReadonlySignal<readonly string[]> = this.#chosen;

  constructor({ api }: Pick<AppScope, 'api'>, most: number) {
    super();
    this.#most = most;
    const creator = new CreatorApi(api);
    this.list = new WorksList({
      fetch: async (_query, from = 0, signal) => {
        const { items, hasMore, nextOffset } = await creator.fetchPickerWorks(from, signal);
        // An offset that doesn't grow would bring the same works for ever.
        return { items, next: hasMore && nextOffset > from ? nextOffset : undefined };
      },
    });
    this.include(this.list);
  }

  load(): Promise<void> {
    return this.list.load(undefined);
  }

  /** After a failure: loads the page that is missing. */
  retry(): Promise<void> {
    return this.list.items.peek() ? this.list.loadMore(true) : this.load();
  }

  toggle(id: string): void {
    const chosen = this.#chosen.peek();
    if (chosen.includes(id)) this.#chosen.value = chosen.filter((one) => one !== id);
    else if (this.#most === 1) this.#chosen.value = [id];
    else if (chosen.length < this.#most) this.#chosen.value = [...chosen, id];
  }
}
