import { Members } from '../billing/members.ts';
import { notFound, type ServiceContext } from '../core/area.ts';
import type { Work } from '../works/work.ts';
import { WorkBook } from '../works/work-book.ts';
import { sampleQueues } from './sample-queues.ts';

export const referenceTypes = ['pose', 'composition', 'lighting'] as const;
export type ReferenceType = (typeof referenceTypes)[number];

export interface QueueItem {
  readonly image_id: string;
  reference_type: ReferenceType;
}

/** Works that somebody gathers for a shoot, alone or with others. */
export interface Queue {
  readonly queue_id: number;
  readonly ownerId: number;
  name: string;
  /** With whom the owner shares it. */
  members: number[];
  items: QueueItem[];
  updated_at: string;
}

interface QueueData {
  lastId: number;
  /** Each owner's in his own order. */
  readonly queues: Queue[];
}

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
    const { store, now } = this.#context;
    return store.section('reference_queues', () => sampleQueues(now().toISOString()));
  }

  ownedBy(userId: number): Queue[] {
    return this.#data.queues.filter((queue) => queue.ownerId === userId);
  }

  sharedWith(userId: number): Queue[] {
    return this.#data.queues.filter((queue) => queue.members.includes(userId));
  }

  /** A queue that the user may use. */
  get(id: number, userId: number): Queue {
    const known = [...this.ownedBy(userId), ...this.sharedWith(userId)];
    const queue = known.find((one) => one.queue_id === id);
    if (!queue) throw notFound('这个例图队列不存在，或不再和你共享。');
    return queue;
  }

  /** What is still there of its works. */
  worksIn({ items }: Queue): Work[] {
    return items.flatMap(({ image_id }) => this.#works.find(image_id) ?? []);
  }

  /** How many pictures it has room for, by what its owner pays. */
  limitOf({ ownerId }: Queue): number {
    return this.#members.limitsOf(ownerId).queuePictures;
  }
}
