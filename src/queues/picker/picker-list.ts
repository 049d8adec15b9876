import { PagedList } from '../../state/paged-list.ts';
import type { PickerItem } from '../reference-queue.ts';

/** Pictures of one source to choose from: none comes twice. */
export class PickerList extends PagedList<PickerItem, Readonly<Record<string, string>>> {
  protected override join(held: readonly PickerItem[], more: readonly PickerItem[]): readonly PickerItem[] {
    const ids = new Set(held.map(({ id }) => id));
    return [...held, ...more.filter(({ id }) => !ids.has(id))];
  }
}
