import { computed } from '@preact/signals';
import { PagedList } from '../state/paged-list.ts';
import type { Work } from './work.ts';

/** A list of works by pages: none comes twice, and a deleted one is gone from it. */
export class WorkList<Query = undefined, Cursor = string> extends PagedList<Work, Query, Cursor> {
  readonly works = computed(() => this.items.value?.filter((work) => !work.gone.value));
  /** Also true before the first load, so that the list doesn't call itself empty. */
  readonly isLoading = computed(
    () => this.loading.value !== '' || (!this.items.value && this.loadError.value === ''),
  );

  protected override join(held: readonly Work[], more: readonly Work[]): readonly Work[] {
    return [...new Set([...held, ...more])];
  }
}
