import type { JsonObject } from '../net/api-error.ts';
import { jsonIntOrNull, textOrEmpty } from '../net/json.ts';

/** What a picture in a queue is a reference for, in the order in which every screen names them. */
export const referenceTypes = ['pose', 'composition', 'lighting'] as const;
export type ReferenceType = (typeof referenceTypes)[number];

interface TypeLook {
  readonly label: string;
  /** Over all pictures of the type. */
  readonly title: string;
  readonly colour: string;
}

export const typeLooks: Readonly<Record<ReferenceType, TypeLook>> = {
  pose: { label: '动作', title: '动作参考', colour: '#D56BA0' },
  composition: { label: '构图', title: '构图参考', colour: '#617CD4' },
  lighting: { label: '灯光', title: '布光参考', colour: '#EA6532' },
};

/** Whatever the service calls a type that is none of these counts as a pose. */
export const readReferenceType = (value: unknown): ReferenceType =>
  referenceTypes.find((type) => type === value) ?? 'pose';

export const referenceTypeOf = (item: JsonObject): ReferenceType => readReferenceType(item.reference_type);

/** The items type by type; within one they keep their order. */
export const groupItemsByType = <Item extends JsonObject>(items: readonly Item[]): Item[] =>
  referenceTypes.flatMap((type) => items.filter((item) => referenceTypeOf(item) === type));

export const imageIdOf = (item: JsonObject): string => textOrEmpty(item.image_id);

/** It was taken down, or is no longer to be seen by this user: only its place in the queue is left. */
export const isHiddenItem = (item: JsonObject): boolean => item.image_url === '';

/** 0 for a queue without an id, which none has. */
export const queueIdOf = (queue: JsonObject): number => jsonIntOrNull(queue.queue_id) ?? 0;

export const isOwnQueue = (queue: JsonObject): boolean => queue.is_owner !== false;

export const hasMembers = (queue: JsonObject): boolean => (jsonIntOrNull(queue.member_count) ?? 0) > 0;

export const queuesPath = '/mini-apps/reference-queues';
export const queuePath = (queueId: number): string => `${queuesPath}/${queueId}`;

export const longestQueueName = 20;

/** What is wrong with a queue's name, without the blanks around it; empty when nothing is. */
export function queueNameFault(name: string): string {
  if (name === '') return '队列名称';
  return [...name].length > longestQueueName ? `最多 ${longestQueueName} 个字符` : '';
}
