/*
 * Changes the chosen tags of a picture by family, a family being all tags under one root, and
 * passes scene and role choices on to the pictures behind it. Each picture remembers which roots
 * were set by hand and which were carried to it, and a choice by hand wins over a carried one.
 * Tags change first and editItem comes after, so that the draft is saved with the new choice.
 */
import type { TagTree } from '../../state/tag-catalogue.ts';
import type { ItemOperations } from './item-operations.ts';
import type { UploadQueueItem } from './upload-item.ts';

/** What is chosen of these families on one picture holds for the ones behind it too. */
const carriedFamilies = ['场景', '角色'];

const isCarried = (tree: TagTree, rootId: number) =>
  carriedFamilies.includes(tree.tagById(rootId)?.chineseName ?? '');

/** In place of all that was chosen of the family. */
export function replaceFamily(
  tree: TagTree,
  { tags }: UploadQueueItem,
  rootId: number,
  ids: readonly number[],
): void {
  // With 1 and 2 chosen of the family and 7 of another, the ids [3] lead to [7, 3]; an empty list
  // clears the family.
  const others = [...tags.ids.peek()].filter((id) => tree.rootTagIdOf(id) !== rootId);
  tags.replace(tree, [...others, ...ids]);
}

/**
 * Order doesn't matter: [4, 9] and [9, 4] are the same. Neither list may hold an id twice.
 */
const isSame = (a: readonly number[], b: readonly number[]) =>
  a.length === b.length && a.every((id) => b.includes(id));

/** Later pictures take the tags over, but for families from which the user has chosen on them. */
function carryOn(
  queue: ItemOperations,
  from: UploadQueueItem,
  tagsByRoot: ReadonlyMap<number, readonly number[]>,
): void {
  const tree = queue.tagTree.peek();
  const items = queue.items.peek();
  const place = items.indexOf(from);
  // Without this check a picture that isn't in the queue, at place -1, would pass its tags to all
  // the others.
  if (!tree || place < 0) return;
  for (const item of items.slice(place + 1)) {
    const { carriedTags, rootsSetByHand, stage, submitRequested } = item.now;
    const taken = [...tagsByRoot].filter(([rootId]) => !rootsSetByHand.has(rootId));
    if (submitRequested || stage === 'done' || taken.length === 0) continue;
    // Only families that differ are replaced, but all taken ones are noted as carried below, even
    // where the tags already agree.
    const changed = taken.filter(([rootId, ids]) => !isSame(item.tags.idsUnder(tree, rootId), ids));
    for (const [rootId, ids] of changed) replaceFamily(tree, item, rootId, ids);
    queue.editItem(item, { carriedTags: new Map([...carriedTags, ...taken]) });
  }
}

export function toggleItemTag(queue: ItemOperations, item: UploadQueueItem, tagId: number): void {
  const tree = queue.tagTree.peek();
  if (!tree) return;
  const rootId = tree.rootTagIdOf(tagId);
  if (rootId === undefined) return;
  item.tags.toggle(tree, tagId);
  const carriedTags = new Map(item.now.carriedTags);
  // The family moves from carried to set by hand, so later choices on pictures in front no longer
  // reach it. The map and the set are copies; those in the item stay untouched.
  carriedTags.delete(rootId);
  const rootsSetByHand = new Set(item.now.rootsSetByHand).add(rootId);
  queue.editItem(item, { draftEdited: true, rootsSetByHand, carriedTags });
  // Read after the toggle: if it took away the family's last tag, an empty list is carried and
  // clears the family behind too.
  if (isCarried(tree, rootId)) carryOn(queue, item, new Map([[rootId, item.tags.idsUnder(tree, rootId)]]));
}

/** The new pictures behind this one get what the user has chosen of scene and role so far. */
export function carryOverSceneAndRoleTags(queue: ItemOperations, from: UploadQueueItem): void {
  const tree = queue.tagTree.peek();
  if (!tree) return;
  const { carriedTags, rootsSetByHand } = from.now;
  const roots = [...new Set([...rootsSetByHand, ...carriedTags.keys()])].filter((id) => isCarried(tree, id));
  // A family set by hand gives its present tags, a carried one the list it was carried with,
  // whatever stands on the picture now.
  const tagsOf = (rootId: number) =>
    rootsSetByHand.has(rootId) ? from.tags.idsUnder(tree, rootId) : (carriedTags.get(rootId) ?? []);
  carryOn(queue, from, new Map(roots.map((rootId) => [rootId, tagsOf(rootId)])));
}

/** False when there is nothing to copy from. */
export function copyTagsFromPrevious(queue: ItemOperations, item: UploadQueueItem): boolean {
  const tree = queue.tagTree.peek();
  const items = queue.items.peek();
  // The first picture looks at place -1, finds nothing and gets false.
  const previous = items[items.indexOf(item) - 1];
  if (!tree || !previous) return false;
  const own = (queue.config.peek()?.requiredTags ?? []).filter(({ isOwn }) => isOwn);
  const ownNames = own.map(({ rootName }) => rootName);
  // Only families the previous picture has tags of are copied; the others stay as they are on this
  // one.
  const roots = new Set([...previous.tags.ids.peek()].map((id) => tree.rootTagIdOf(id)));
  for (const rootId of roots) {
    // Families that the config marks as a picture's own are never copied.
    if (rootId === undefined || ownNames.includes(tree.tagById(rootId)?.chineseName ?? '')) continue;
    replaceFamily(tree, item, rootId, previous.tags.idsUnder(tree, rootId));
  }
  queue.editItem(item, { draftEdited: true });
  return true;
}
