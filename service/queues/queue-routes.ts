/*
 * Lets users list, make, order, change and delete their queues and put works into them. Each
 * request reads its input, gets the queue through the queue book, which checks whether the user
 * may have it, and answers with what the desk describes. Those who share a queue may rename it and
 * change what is in it, while ordering covers the user's own queues and deleting is left to the
 * owner.
 */
import { queueNameFault, referenceTypes } from '../../src/queues/reference-queue.ts';
import { badRequest, get, type Json, patch, post, put, Refusal, type Route, remove } from '../core/area.ts';
import { idOf, wholeOf } from '../core/read-fields.ts';
import { textsOf, trimmed } from '../core/values.ts';
import type { Queue } from './queue.ts';
import type { QueueDesk } from './queue-desk.ts';

function readName(body: Json): string {
  const name = trimmed(body.name);
  if (name === '') throw badRequest('请填写队列名称。');
  const fault = queueNameFault(name);
  if (fault) throw badRequest(`队列名称${fault}。`);
  return name;
}

function readType(value: unknown): string {
  const type = referenceTypes.find((one) => one === value);
  if (!type) throw badRequest('请选择例图的用途。');
  return type;
}

/**
 * Drops what is not a whole number, so callers that need a complete list must compare it
 * themselves.
 */
const idsOf = (value: unknown): number[] =>
  Array.isArray(value) ? value.flatMap((id) => wholeOf(id) ?? []) : [];

/** Takes over name, order and types. What a partner has added meanwhile stays, behind the others. */
function change(queue: Queue, body: Json): void {
  // Everything that can throw is read before the first assignment to the queue, so a refused
  // request leaves it as it was.
  const name = readName(body);
  const removed = textsOf(body.removed_image_ids);
  const types = new Map(
    Object.entries(Object(body.reference_types) as Json).map(([id, type]) => [id, readType(type)]),
  );
  const order = textsOf(body.image_ids);
  const places = new Map(order.map((id, index) => [id, index]));
  // An id that the client did not name gets a place behind all others, and the sort keeps the
  // order among such items. With items a, b, c and the order c, a, the result is c, a, b.
  const placeOf = (id: string) => places.get(id) ?? order.length;
  queue.name = name;
  queue.items = queue.items
    .filter(({ image_id }) => !removed.includes(image_id))
    .map((item) => ({ ...item, reference_type: types.get(item.image_id) ?? item.reference_type }))
    .sort((a, b) => placeOf(a.image_id) - placeOf(b.image_id));
}

/** The queues themselves and what is in them. */
export const queueRoutes = (desk: QueueDesk): Route[] => {
  const { queues, works } = desk;

  const add = (queue: Queue, ids: readonly string[], type: string): Json => {
    // Counts the works that still exist; items whose work is gone take up no room.
    const held = new Set(queues.worksIn(queue).map(({ id }) => id));
    const fresh = [...new Set(ids)].filter((id) => !held.has(id));
    const published = new Set(works.works.published.map(({ id }) => id));
    const wanted = fresh.filter((id) => published.has(id));
    const skipped = fresh.filter((id) => !published.has(id));
    // Compared with the ids as they were sent, so a request that mixes such works with others goes
    // on and reports them in skipped.
    if (skipped.length > 0 && skipped.length === ids.length) throw badRequest('作品已下架或还没有公开。');
    // Goes by what the owner pays, also when a partner adds. It can be negative once the owner's
    // limit has dropped, hence the Math.max below.
    const room = queues.limitOf(queue) - held.size;
    if (wanted.length > room) {
      const left = `还能放 ${Math.max(room, 0)} 张。`;
      throw badRequest(`“${queue.name}”最多放 ${queues.limitOf(queue)} 张例图，${left}`, 'queue_full');
    }
    queue.items.push(...wanted.map((image_id) => ({ image_id, reference_type: type })));
    if (wanted.length > 0) queues.touch(queue);
    return { added: wanted.length, skipped };
  };

  const path = '/api/reference-queues';
  return [
    get(path, ({ userId }) => ({
      queues: queues.ownedBy(userId).map((queue) => desk.describe(queue, userId)),
      shared_queues: queues.sharedWith(userId).map((queue) => desk.describe(queue, userId)),
    })),
    post(path, (call) => ({
      queue: desk.describe(queues.add(call.userId, readName(call.body)), call.userId),
    })),
    put(`${path}/order`, ({ userId, body }) => {
      const present = queues.ownedBy(userId).map(({ queue_id }) => queue_id);
      const wanted = idsOf(body.queue_ids);
      // The order that the client saw must be the present one, or it would sort a list that has
      // changed since.
      if (String(idsOf(body.previous_queue_ids)) !== String(present)) {
        throw new Refusal(409, 'order_changed', '队列已经变化，请刷新后再排序。');
      }
      // Without a comparer toSorted goes by text, which is enough to compare two sets: 9, 10 and
      // 10, 9 both become 10, 9. The check matters because arrange would put an id that is missing
      // from the list first.
      if (String(wanted.toSorted()) !== String(present.toSorted())) throw badRequest('队列顺序不完整。');
      queues.arrange(userId, wanted);
      return {};
    }),

    get(`${path}/:id`, (call) => {
      const queue = queues.get(idOf(call), call.userId);
      return { queue: desk.describe(queue, call.userId), items: desk.describeItems(queue, call.userId) };
    }),
    patch(`${path}/:id`, (call) => {
      const queue = queues.get(idOf(call), call.userId);
      change(queue, call.body);
      queues.touch(queue);
      return { queue: desk.describe(queue, call.userId) };
    }),
    remove(`${path}/:id`, (call) => {
      queues.remove(idOf(call), call.userId);
      return {};
    }),
    post(`${path}/:id/items`, (call) => {
      const queue = queues.get(idOf(call), call.userId);
      return add(queue, textsOf(call.body.image_ids), readType(call.body.reference_type));
    }),
  ];
};
