import type { Queue, QueueItem, ReferenceType } from './queue-book.ts';

const demo = 1001;
const member = 1010;
/** Since when the shared one is shared: a day and a bit. */
const sharedFor = 26 * 60 * 60_000;

/** Works by the last digits of their ids. */
const items = (type: ReferenceType, ...works: number[]): QueueItem[] =>
  works.map((work) => ({ image_id: String(202609180000 + work), reference_type: type }));

export function sampleQueues(now: number): { lastId: number; queues: Queue[] } {
  const queue = (
    queue_id: number,
    ownerId: number,
    name: string,
    list: QueueItem[],
    ...members: number[]
  ) => ({
    queue_id,
    ownerId,
    name,
    members: members.map((userId) => ({ userId, at: now - sharedFor })),
    items: list,
    updated_at: new Date(now).toISOString(),
  });
  return {
    lastId: 399,
    queues: [
      queue(301, demo, '古风单人姿势', [
        ...items('pose', 4, 12, 23, 35),
        ...items('composition', 15, 19),
        ...items('lighting', 3),
      ]),
      queue(302, demo, '展馆外景参考', items('composition', 10, 22, 36)),
      queue(303, member, '双人互动（阿狸）', items('pose', 14, 24), demo),
    ],
  };
}
