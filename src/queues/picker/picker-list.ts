import type { JsonObject } from '../../net/api-error.ts';
import { PagedList } from '../../state/paged-list.ts';
import { imageIdOf } from '../queue-items.ts';

/** Pictures of one source to choose from: none comes twice. */
export class PickerList extends PagedList<JsonObject, Readonly<Record<string, string>>> {
  protected override join(held: readonly JsonObject[], more: readonly JsonObject[]): readonly JsonObject[] {
    const ids = new Set(held.map(imageIdOf));
    return [...held, ...more.filter((item) => !ids.has(imageIdOf(item)))];
  }
}
