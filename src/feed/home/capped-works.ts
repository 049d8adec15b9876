/*
 * Loads a tab's works in at most two pages, the second no larger than the room left under the
 * tab's limit.
 */
import { WorkList } from '../../artwork/work-list.ts';
import type { ErrorRecovery } from '../../state/screen-state.ts';
import { ContentApi } from '../content-api.ts';
import type { FeedQuery } from '../feed-query.ts';
import type { FeedApp } from './recommended-works.ts';

const mostOnNextPage = 12;

/** A tab that shows the beginning of a list: its first page, and one more. */
export class CappedWorks extends WorkList<FeedQuery> {
  constructor(app: FeedApp, recover: ErrorRecovery) {
    const api = new ContentApi(app.api);
    super({
      recover,
      fetch: async (query, cursor, signal) => {
        const tabItemLimit = app.lowDataMode.peek() ? 18 : 48;
        const room = tabItemLimit - (this.items.peek()?.length ?? 0);
        // When saving data, 9 works on display leave 18 - 9 = 9 places, so the second page asks
        // for 9 instead of 12.
        const limit = cursor ? Math.min(room, mostOnNextPage) : query.limit;
        const page = await api.fetchImagePage({ ...query, limit }, cursor, signal);
        const items = page.items.filter((work) => work.isDisplayable);
        // A page fetched with a cursor never passes on another, which ends the list.
        const hasRoom = !cursor && items.length < tabItemLimit;
        return { items, next: (hasRoom && page.nextCursor) || undefined };
      },
    });
  }
}
