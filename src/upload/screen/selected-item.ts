import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { isOpenItem, type UploadQueueItem } from '../queue/upload-item.ts';

/** The selected picture. When it is removed, the one that moves into its place is selected. */
export class SelectedItem {
  readonly #items: ReadonlySignal<readonly UploadQueueItem[]>;
  readonly #chosen = signal<UploadQueueItem | undefined>(undefined);
  #place = 0;

  constructor(items: ReadonlySignal<readonly UploadQueueItem[]>) {
    this.#items = items;
  }

  readonly index: ReadonlySignal<number> = computed(() => {
    const items = this.#items.value;
    const index = this.#chosen.value ? items.indexOf(this.#chosen.value) : -1;
    this.#place = index >= 0 ? index : Math.max(0, Math.min(this.#place, items.length - 1));
    return this.#place;
  });
  readonly item: ReadonlySignal<UploadQueueItem | undefined> = computed(
    () => this.#items.value[this.index.value],
  );
  /** The nearest picture before it that can still be edited. */
  readonly previousOpen: ReadonlySignal<UploadQueueItem | undefined> = computed(() =>
    this.#items.value.slice(0, this.index.value).findLast(({ now }) => isOpenItem(now)),
  );

  select(item: UploadQueueItem | undefined): void {
    this.#chosen.value = item;
  }
}
