import { badRequest, type CreateArea, get, type Json, post, Refusal } from '../core/area.ts';
import { idOf } from '../core/read-fields.ts';
import { textsOf } from '../core/values.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { WorkBook } from '../works/work-book.ts';
import { type Queue, QueueBook, type ReferenceType, referenceTypes } from './queue-book.ts';

const mostPreviews = 8;

/** Reference queues. Clients show their own screens as web pages so far. */
export const createQueues: CreateArea = (context) => {
  const book = new QueueBook(context);
  const works = new WorkBook(context);

  const describe = (queue: Queue, userId: number): Json => {
    const held = book.worksIn(queue);
    const shown = held.filter(({ state }) => state === 'public').slice(0, mostPreviews);
    return {
      queue_id: queue.queue_id,
      name: queue.name,
      item_count: held.length,
      item_limit: book.limitOf(queue),
      member_count: queue.members.length,
      is_owner: queue.ownerId === userId,
      previews: shown.map(({ picture }) => ({ thumb_url: pictureUrl(picture.id, 'thumb') })),
      updated_at: queue.updated_at,
    };
  };

  const add = (queue: Queue, ids: readonly string[], type: ReferenceType): Json => {
    const held = book.worksIn(queue);
    const fresh = [...new Set(ids)].filter((id) => !held.some((work) => work.id === id));
    const published = new Set(works.published.map(({ id }) => id));
    const wanted = fresh.filter((id) => published.has(id));
    const skipped = fresh.filter((id) => !wanted.includes(id));
    if (skipped.length > 0 && skipped.length === ids.length) throw badRequest('作品已下架或还没有公开。');
    const room = book.limitOf(queue) - held.length;
    if (wanted.length > room) {
      throw new Refusal(
        400,
        'queue_full',
        `“${queue.name}”最多放 ${book.limitOf(queue)} 张例图，还能放 ${room} 张。`,
      );
    }
    queue.items.push(...wanted.map((image_id) => ({ image_id, reference_type: type })));
    if (wanted.length > 0) queue.updated_at = context.now().toISOString();
    return { added: wanted.length, skipped };
  };

  const path = '/api/reference-queues';
  return {
    routes: [
      get(path, ({ userId }) => ({
        queues: book.ownedBy(userId).map((queue) => describe(queue, userId)),
        shared_queues: book.sharedWith(userId).map((queue) => describe(queue, userId)),
      })),
      post(`${path}/:id/items`, (call) => {
        const type = referenceTypes.find((one) => one === call.body.reference_type);
        if (!type) throw badRequest('请选择例图的用途。');
        return add(book.get(idOf(call), call.userId), textsOf(call.body.image_ids), type);
      }),
    ],
  };
};
