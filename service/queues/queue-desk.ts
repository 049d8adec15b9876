import { Members } from '../billing/members.ts';
import type { Json, ServiceContext } from '../core/area.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { describePose } from '../works/describe-work.ts';
import { WorkDesk } from '../works/desk.ts';
import type { Work } from '../works/work.ts';
import type { Queue } from './queue.ts';
import { QueueBook } from './queue-book.ts';

const mostPreviews = 8;

/** The records and checks that all requests about queues share. */
export class QueueDesk {
  readonly context: ServiceContext;
  readonly queues: QueueBook;
  readonly members: Members;
  readonly works: WorkDesk;

  constructor(context: ServiceContext) {
    this.context = context;
    this.queues = new QueueBook(context);
    this.members = new Members(context);
    this.works = new WorkDesk(context);
  }

  /**
   * Whether the user may see a work: everybody once it is public, its maker always, unless it was taken down.
   */
  canSee(userId: number): (work: Work) => boolean {
    const published = new Set(this.works.works.published);
    return (work) =>
      published.has(work) || (userId !== 0 && work.ownerId === userId && work.state !== 'taken_down');
  }

  describe(queue: Queue, userId: number): Json {
    const held = this.queues.worksIn(queue);
    const shown = held.filter(({ state }) => state === 'public').slice(0, mostPreviews);
    return {
      queue_id: queue.queue_id,
      name: queue.name,
      item_count: held.length,
      item_limit: this.queues.limitOf(queue),
      member_count: queue.members.length,
      is_owner: queue.ownerId === userId,
      previews: shown.map(({ picture }) => ({ thumb_url: pictureUrl(picture.id, 'thumb') })),
      updated_at: queue.updated_at,
    };
  }

  /** The pictures with all that clients show of them; a hidden one only keeps its place. */
  describeItems(queue: Queue, userId: number): Json[] {
    const canSee = this.canSee(userId);
    const described = this.works.describe(this.queues.worksIn(queue), userId);
    return this.queues.held(queue).map(({ type, work }, index) => {
      const item = { image_id: work.id, reference_type: type };
      if (!canSee(work)) return { ...item, thumb_url: '', image_url: '', has_lighting: false, tags: [] };
      return { ...described[index], ...describePose(work.pose), lighting_url: work.lightingUrl, ...item };
    });
  }
}
