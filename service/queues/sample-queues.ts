import type { Queue, QueueItem } from './queue.ts';

const demo = 1001;
const member = 1010;
/** Since when the shared one is shared: a day and a bit. */
const sharedFor = 26 * 60 * 60_000;

/** Works by the last digits of their ids. */
const items = (reference_type: string, ...works: number[]): QueueItem[] =>
  works.map((work) => ({ image_id: String(202609180000 + work), reference_type }));

/** As many pictures as a queue may have: without a membership, and with one. */
const [sixty, threeHundred] = [60, 300].map((length) => Array.from({ length }, (_, index) => 41 + index)) as [
  number[],
  number[],
];
const takenDown = 10_003;

/** `isLarge` adds a queue with as many pictures as a queue may have. */
export function sampleQueues(now: number, isLarge: boolean): { lastId: number; queues: Queue[] } {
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
      queue(304, demo, '明年春天再拍', []),
      queue(305, demo, '姿势合集', items('pose', ...sixty)),
      queue(
        303,
        member,
        '双人互动（阿狸）',
        [
          ...items('pose', 14, 24),
          // Very high, very wide, with a diagram of the lights, no longer to be seen, and of a type to come.
          ...items('composition', 26, 25),
          ...items('lighting', 9, takenDown),
          ...items('video', 12),
        ],
        demo,
      ),
      ...(isLarge ? [queue(306, member, '三百张例图', items('pose', ...threeHundred), demo)] : []),
    ],
  };
}
