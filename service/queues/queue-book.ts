import { Members } from '../billing/members.ts';
import { badRequest, notFound, Refusal, type ServiceContext } from '../core/area.ts';
import type { HasLeft } from '../core/leavers.ts';
import { dropFrom } from '../core/lists.ts';
import type { Work } from '../works/work.ts';
import { WorkBook } from '../works/work-book.ts';
import type { Queue } from './queue.ts';
import { sampleQueues } from './sample-queues.ts';

interface QueueData {
  lastId: number;
  /** The queues of each owner are in the order that he has given them. */
  queues: Queue[];
}

/** A work in a queue. */
export interface HeldWork {
  readonly type: string;
  readonly work: Work;
}

const missing = () => notFound('这个例图队列不存在，或不再和你共享。');

/** All reference queues, for every area that shows or names one. */
export class QueueBook {
  readonly #context: ServiceContext;
  readonly #members: Members;
  readonly #works: WorkBook;

  constructor(context: ServiceContext) {
    this.#context = context;
    this.#members = new Members(context);
    this.#works = new WorkBook(context);
  }

  get #data(): QueueData {
    const { store, now, switches } = this.#context;
    return store.section('reference_queues', () =>
      sampleQueues(now().getTime(), switches.large_gallery === true),
    );
  }

  get all(): readonly Queue[] {
    return this.#data.queues;
  }

  ownedBy(userId: number): Queue[] {
    return this.#data.queues.filter((queue) => queue.ownerId === userId);
  }

  sharedWith(userId: number): Queue[] {
    return this.#data.queues.filter((queue) => queue.members.some((member) => member.userId === userId));
  }

  /** Counts the user's queues by how many people share them: each kind has its own limit. */
  countOf(userId: number): { readonly own: number; readonly pairs: number; readonly groups: number } {
    const sizes = this.ownedBy(userId).map(({ members }) => members.length);
    const count = (fits: (size: number) => boolean) => sizes.filter(fits).length;
    return {
      own: count((size) => size === 0),
      pairs: count((size) => size === 1),
      groups: count((size) => size > 1),
    };
  }

  /** A queue that the user may use. */
  get(id: number, userId: number): Queue {
    const known = [...this.ownedBy(userId), ...this.sharedWith(userId)];
    const queue = known.find((one) => one.queue_id === id);
    if (!queue) throw missing();
    return queue;
  }

  /** One of the user's own queues, for requests that members who share a queue may not send. */
  own(id: number, userId: number): Queue {
    const queue = this.get(id, userId);
    if (queue.ownerId !== userId) throw new Refusal(403, 'not_owner', '只有创建者可以这样做。');
    return queue;
  }

  add(userId: number, name: string): Queue {
    const { queues: limit } = this.#members.limitsOf(userId);
    if (this.countOf(userId).own >= limit) throw badRequest(`最多建 ${limit} 个例图队列。`, 'queue_limit');
    const data = this.#data;
    const updated_at = this.#context.now().toISOString();
    const queue = { queue_id: ++data.lastId, ownerId: userId, name, members: [], items: [], updated_at };
    data.queues.push(queue);
    return queue;
  }

  /** Gives the user's own queues the order of these ids. */
  arrange(userId: number, ids: readonly number[]): void {
    const own = this.ownedBy(userId).sort((a, b) => ids.indexOf(a.queue_id) - ids.indexOf(b.queue_id));
    this.#data.queues = [...this.#data.queues.filter((queue) => queue.ownerId !== userId), ...own];
  }

  /** Succeeds also for a queue that is deleted already: the request may be a retry. */
  remove(id: number, userId: number): void {
    const data = this.#data;
    if (!data.queues.some((queue) => queue.queue_id === id) && id > 0 && id <= data.lastId) return;
    const queue = this.own(id, userId);
    data.queues = data.queues.filter((one) => one !== queue);
  }

  /** Deletes the queues of users who have left, also those that others use. */
  forget(hasLeft: HasLeft): void {
    const data = this.#data;
    data.queues = data.queues.filter(({ ownerId }) => !hasLeft(ownerId));
    for (const queue of data.queues) this.takeOut(queue, hasLeft);
  }

  /**
   * Removes members, and also a link to the plan that one of them has made: they could read on through it.
   */
  takeOut({ members, plan }: Queue, isLeaving: HasLeft): void {
    dropFrom(members, ({ userId }) => isLeaving(userId));
    if (plan?.share && isLeaving(plan.share.userId)) plan.share = null;
  }

  /** Notes that the queue was changed now. */
  touch(queue: Queue): void {
    queue.updated_at = this.#context.now().toISOString();
  }

  /** The works of the queue that still exist, each with its reference type. */
  held({ items }: Queue): HeldWork[] {
    return items.flatMap(({ image_id, reference_type: type }) => {
      const work = this.#works.find(image_id);
      return work ? { type, work } : [];
    });
  }

  worksIn(queue: Queue): Work[] {
    return this.held(queue).map(({ work }) => work);
  }

  /** How many pictures it has room for, by what its owner pays. */
  limitOf({ ownerId }: Queue): number {
    return this.#members.limitsOf(ownerId).queuePictures;
  }
}
