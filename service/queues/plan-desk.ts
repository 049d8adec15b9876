import { hashOf, newToken } from '../accounts/sessions.ts';
import { tagLine, tagsOf } from '../catalog/tags.ts';
import { type Json, Refusal } from '../core/area.ts';
import { pictureUrl } from '../samples/pictures.ts';
import type { Work } from '../works/work.ts';
import { emptyFields } from './plan-fields.ts';
import type { PlanFields, Queue, ShootPlan } from './queue.ts';
import type { QueueDesk } from './queue-desk.ts';

const day = 24 * 60 * 60_000;

/** A picture as a plan lists it. */
export interface PlanItem {
  /** The picture's number in the queue, from 1. */
  readonly index: number;
  readonly type: string;
  readonly work: Work;
  /** Whether the reader of the plan may see the picture. */
  readonly isVisible: boolean;
  readonly tags: { readonly angle: readonly string[]; readonly scene: readonly string[] };
}

/** The roots of the catalogue whose tags a plan lists, by their names there. */
export const tagLabels = { angle: '姿势', scene: '场景' };

/** The tags of a picture group by group, for those who only read them. */
export const tagLines = (tags: PlanItem['tags']): string[] =>
  (['angle', 'scene'] as const).flatMap((key) =>
    tags[key].length > 0 ? [`${tagLabels[key]} ${tags[key].join(' · ')}`] : [],
  );

/** The plans for shoots. Each queue has one, with the queue's id. */
export class PlanDesk {
  readonly queues: QueueDesk;

  constructor(queues: QueueDesk) {
    this.queues = queues;
  }

  get #now(): number {
    return this.queues.context.now().getTime();
  }

  fieldsOf(queue: Queue): PlanFields {
    return queue.plan?.fields ?? emptyFields;
  }

  /** The queue's plan, to be changed. It is created if there is none. */
  open(queue: Queue): ShootPlan {
    queue.plan ??= { revision: 0, fields: emptyFields, share: null, polished: null };
    return queue.plan;
  }

  itemsOf(queue: Queue, userId: number): PlanItem[] {
    const canSee = this.queues.canSee(userId);
    const tags = tagsOf(this.queues.context.store);
    const named = (work: Work, root: string) =>
      work.tags
        .map((id) => tagLine(tags, id))
        .filter((line) => line[0]?.name_zh === root)
        .map((line) => line.at(-1)!.name_zh);
    return this.queues.queues.held(queue).map(({ type, work }, index) => ({
      index: index + 1,
      type,
      work,
      isVisible: canSee(work),
      tags: { angle: named(work, tagLabels.angle), scene: named(work, tagLabels.scene) },
    }));
  }

  /** Makes a new link in place of the one before. It can't be told again: only its hash is stored. */
  share(queue: Queue, userId: number, days: number): string {
    const token = newToken();
    const share = { tokenHash: hashOf(token), userId, days, expiresAt: this.#now + days * day };
    this.open(queue).share = share;
    return `/plan/${token}`;
  }

  describeShare(queue: Queue): Json {
    const share = queue.plan?.share;
    if (!share || share.expiresAt <= this.#now) return { active: false };
    return { active: true, expires_at: Math.floor(share.expiresAt / 1000), days: share.days };
  }

  /** The queue whose plan the link shows. */
  behindLink(token: string): Queue {
    const hash = hashOf(token);
    const queue = this.queues.queues.all.find(({ plan }) => plan?.share?.tokenHash === hash);
    if (queue && this.describeShare(queue).active) return queue;
    throw new Refusal(404, 'plan_not_found', '这个分享链接已失效。');
  }
}

export const describePlanItem = ({ index, type, work, isVisible, tags }: PlanItem): Json => {
  const item = { index, reference_type: type, visible: isVisible };
  if (!isVisible) return item;
  const { id, width, height } = work.picture;
  return {
    ...item,
    thumb_url: pictureUrl(id),
    aspect_ratio: width / height,
    tags,
    pose_points: work.pose?.steps ?? [],
    lighting_url: work.lightingUrl,
  };
};
