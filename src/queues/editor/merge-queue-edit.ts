import type { QueueChange } from '../queues-api.ts';
import { groupItemsByType, type QueueItem, type ReferenceType } from '../reference-queue.ts';

/** A queue as one side has it: its name, and its pictures in order with their types. */
export interface QueueVersion {
  readonly name: string;
  readonly types: ReadonlyMap<string, ReferenceType>;
}

export const readVersion = (
  name: string,
  items: readonly Pick<QueueItem, 'id' | 'type'>[],
): QueueVersion => ({
  name,
  types: new Map(groupItemsByType(items).map(({ id, type }) => [id, type])),
});

const isSameOrder = (one: readonly string[], other: readonly string[]) =>
  one.length === other.length && one.every((id, index) => id === other[index]);

const isSameVersion = (one: QueueVersion, other: QueueVersion) =>
  JSON.stringify([one.name, ...one.types]) === JSON.stringify([other.name, ...other.types]);

/** The queue as the service has it once it has taken the change. */
export const versionAfter = ({ name, imageIds, referenceTypes }: QueueChange): QueueVersion =>
  readVersion(
    name,
    imageIds.map((id) => ({ id, type: referenceTypes[id] ?? 'pose' })),
  );

/**
 * The version against which the user's edits count. If a save whose reply was lost has arrived, that is what
 * it has saved: going back to the queue as it was opened is a change then.
 */
export function versionBefore(
  opened: QueueVersion,
  unanswered: readonly QueueVersion[],
  now: QueueVersion,
): QueueVersion {
  if (!unanswered.some((sent) => isSameVersion(sent, now))) return opened;
  // Pictures that others have added were never in the editor: here they would count as taken out.
  return { name: now.name, types: new Map([...now.types].filter(([id]) => opened.types.has(id))) };
}

/**
 * What the user has made of the queue that the editor was opened with, over what the service has now: name,
 * order and types that he has left alone may have been changed by somebody else meanwhile.
 */
export function mergeQueueEdit(edited: QueueVersion, opened: QueueVersion, now: QueueVersion): QueueChange {
  const kept = [...edited.types.keys()];
  const isRemoved = (id: string) => opened.types.has(id) && !edited.types.has(id);
  const isMoved = !isSameOrder(
    kept,
    [...opened.types.keys()].filter((id) => edited.types.has(id)),
  );
  const imageIds = isMoved ? kept : [...now.types.keys()].filter((id) => !isRemoved(id));
  const typeOf = (id: string): ReferenceType => {
    const type = edited.types.get(id);
    return type && type !== opened.types.get(id) ? type : (now.types.get(id) ?? type ?? 'pose');
  };
  return {
    name: edited.name === opened.name ? now.name : edited.name,
    imageIds,
    removedImageIds: [...opened.types.keys()].filter(isRemoved),
    referenceTypes: Object.fromEntries(imageIds.map((id) => [id, typeOf(id)])),
  };
}
