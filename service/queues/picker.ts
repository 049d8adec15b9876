/*
 * Serves pages of works that can be added to a queue, taken from a search, the reader's favorites
 * or the reader's own works. The chosen list is narrowed to published works, cut into a page, and
 * then each item is marked if the queue holds it already.
 */
import { badRequest, type Call, get, type Json, type Route } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import { foundWorks, worksBy, worksDone } from '../works/work-lists.ts';
import type { WorkList } from '../works/work-pages.ts';
import type { QueueDesk } from './queue-desk.ts';

/** Works to choose from for a queue: only such as may go into one. */
export const pickerRoutes = ({ queues, works }: QueueDesk): Route[] => {
  const sourceOf = ({ query, userId }: Call): WorkList => {
    switch (query.get('source')) {
      case 'search':
        return foundWorks(works, query, userId);
      case 'favorites':
        return worksDone(works, userId, 'favorites');
      case 'works':
        return worksBy(works, userId, userId);
      default:
        throw badRequest('没有这个图片来源。');
    }
  };

  return [
    get('/api/reference-queues/:id/picker', (call) => {
      const queue = queues.get(idOf(call), call.userId);
      const { name, place } = sourceOf(call);
      const published = new Set(works.works.published);
      // The filter sits inside place, so it works before a page is cut; filtering the finished
      // page would leave gaps in it. The set compares objects, so the sources must yield the same
      // work objects as the published list.
      const list: WorkList = {
        name: `picker ${name}`,
        place: (askedAt) => place(askedAt).filter(([, work]) => published.has(work)),
      };
      // Holds ids as strings, which is why image_id is converted before the lookup.
      const held = new Set(queues.worksIn(queue).map(({ id }) => id));
      const page = works.page(call.query, call.userId, list);
      return {
        ...page,
        items: (page.items as Json[]).map((item) => ({ ...item, in_queue: held.has(String(item.image_id)) })),
        queue: { remaining: Math.max(queues.limitOf(queue) - held.size, 0) },
      };
    }),
  ];
};
