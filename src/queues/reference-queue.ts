import {
  asJsonMapList,
  type JsonObject,
  jsonDoubleOrNull,
  jsonIntOrNull,
  jsonToDouble,
  textOrEmpty,
} from '../values/json.ts';

/** What a picture in a queue is a reference for, in the order in which all screens list the types. */
export const referenceTypes = ['pose', 'composition', 'lighting'] as const;
export type ReferenceType = (typeof referenceTypes)[number];

interface TypeLook {
  readonly label: string;
  /** The heading over all pictures of the type. */
  readonly title: string;
  readonly colour: string;
}

export const typeLooks: Readonly<Record<ReferenceType, TypeLook>> = {
  pose: { label: '动作', title: '动作参考', colour: '#D56BA0' },
  composition: { label: '构图', title: '构图参考', colour: '#617CD4' },
  lighting: { label: '灯光', title: '布光参考', colour: '#EA6532' },
};

/** A type that the app doesn't know counts as a pose. */
export const readReferenceType = (value: unknown): ReferenceType =>
  referenceTypes.find((type) => type === value) ?? 'pose';

/** A picture in a queue. Texts are empty where nothing is known. */
export const readQueueItem = (json: JsonObject) => ({
  id: textOrEmpty(json.image_id),
  type: readReferenceType(json.reference_type),
  imageUrl: textOrEmpty(json.image_url),
  thumbUrl: textOrEmpty(json.thumb_url),
  /** The picture was taken down, or its owner has made it private. It keeps its place in the queue. */
  isHidden: json.image_url === '',
  aspectRatio: jsonToDouble(json.aspect_ratio),
  tags: asJsonMapList(json.tags).map((tag) => ({
    name: textOrEmpty(tag.name),
    colour: textOrEmpty(tag.color),
  })),
  hasLighting: json.has_lighting === true,
  /** The diagram of the lights. */
  lightingUrl: json.has_lighting === true ? textOrEmpty(json.lighting_url) : '',
  /** The raw record, for the store of works. */
  json,
});
export type QueueItem = Readonly<ReturnType<typeof readQueueItem>>;

/** The items type by type; within one they keep their order. */
export const groupItemsByType = <Item extends Pick<QueueItem, 'type'>>(items: readonly Item[]): Item[] =>
  referenceTypes.flatMap((type) => items.filter((item) => item.type === type));

/** A picture that may be chosen for a queue. */
export const readPickerItem = (json: JsonObject) => ({
  id: textOrEmpty(json.image_id),
  thumbUrl: textOrEmpty(json.thumb_url) || textOrEmpty(json.image_url),
  aspectRatio: jsonDoubleOrNull(json.aspect_ratio),
  isInQueue: json.in_queue === true,
});
export type PickerItem = Readonly<ReturnType<typeof readPickerItem>>;

export const readQueue = (json: JsonObject) => ({
  id: jsonIntOrNull(json.queue_id) ?? 0,
  name: textOrEmpty(json.name),
  updatedAt: textOrEmpty(json.updated_at),
  itemCount: jsonIntOrNull(json.item_count) ?? 0,
  itemLimit: jsonIntOrNull(json.item_limit),
  isOwn: json.is_owner !== false,
  hasMembers: (jsonIntOrNull(json.member_count) ?? 0) > 0,
  /** Links to its first pictures. */
  previews: asJsonMapList(json.previews).flatMap((preview) => textOrEmpty(preview.thumb_url) || []),
});
export type ReferenceQueue = Readonly<ReturnType<typeof readQueue>>;

export const queueListPath = '/mini-apps/reference-queues';
export const queuePath = (queueId: number): string => `${queueListPath}/${queueId}`;

export const longestQueueName = 20;

/** What is wrong with a queue's trimmed name; empty when nothing is. */
export function queueNameFault(name: string): string {
  if (name === '') return '队列名称';
  return [...name].length > longestQueueName ? `最多 ${longestQueueName} 个字符` : '';
}
