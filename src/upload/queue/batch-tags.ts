import { batch as atOnce } from '@preact/signals';
import type { TagSelection } from '../../artwork/tags/tag-selection.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import type { Batch } from './batch.ts';
import type { DraftSaves } from './draft-saves.ts';
import { applyAskedSuggestion } from './tag-suggestion.ts';
import type { AutoTagSuggestion, UploadQueueItem } from './upload-item.ts';

/** Tags of these families that are chosen on one picture are given to the following ones too. */
const carriedFamilies = ['场景', '角色'];

const isCarried = (tree: TagTree, rootId: number) =>
  carriedFamilies.includes(tree.tagById(rootId)?.chineseName ?? '');

const isSame = (a: readonly number[], b: readonly number[]) =>
  a.length === b.length && a.every((id) => b.includes(id));

/** The tags that the user gives to the pictures of a batch, and what one picture takes over from another. */
export class BatchTags {
  readonly #batch: Batch;
  readonly #saves: DraftSaves;

  constructor(batch: Batch, saves: DraftSaves) {
    this.#batch = batch;
    this.#saves = saves;
  }

  toggleItemTag(item: UploadQueueItem, tagId: number): void {
    const tree = this.#batch.tagTree.peek();
    const rootId = tree?.rootTagIdOf(tagId);
    if (!tree || rootId === undefined) return;
    atOnce(() => {
      item.tags.toggle(tree, tagId);
      const carriedTags = new Map(item.now.carriedTags);
      carriedTags.delete(rootId);
      const rootsSetByHand = new Set(item.now.rootsSetByHand).add(rootId);
      this.#saves.edit(item, { draftEdited: true, rootsSetByHand, carriedTags });
      if (isCarried(tree, rootId))
        this.#carryOn(tree, item, new Map([[rootId, item.tags.idsUnder(tree, rootId)]]));
    });
  }

  /** Gives the tags to the following pictures, except for families from which the user has chosen there. */
  #carryOn(tree: TagTree, from: UploadQueueItem, tagsByRoot: ReadonlyMap<number, readonly number[]>): void {
    const items = this.#batch.items.peek();
    const place = items.indexOf(from);
    if (place < 0) return;
    for (const item of items.slice(place + 1)) {
      const { carriedTags, rootsSetByHand, stage, submitRequested } = item.now;
      const taken = [...tagsByRoot].filter(([rootId]) => !rootsSetByHand.has(rootId));
      if (submitRequested || stage === 'done' || taken.length === 0) continue;
      const changed = taken.filter(([rootId, ids]) => !isSame(item.tags.idsUnder(tree, rootId), ids));
      for (const [rootId, ids] of changed) item.tags.replaceFamily(tree, rootId, ids);
      this.#saves.edit(item, { carriedTags: new Map([...carriedTags, ...taken]) });
    }
  }

  /** Gives the scene and role that were chosen so far to the new pictures after this one. */
  carryOverSceneAndRoleTags(from: UploadQueueItem): void {
    const tree = this.#batch.tagTree.peek();
    if (!tree) return;
    const { carriedTags, rootsSetByHand } = from.now;
    const roots = [...new Set([...rootsSetByHand, ...carriedTags.keys()])].filter((id) =>
      isCarried(tree, id),
    );
    const tagsOf = (rootId: number) =>
      rootsSetByHand.has(rootId) ? from.tags.idsUnder(tree, rootId) : (carriedTags.get(rootId) ?? []);
    atOnce(() => this.#carryOn(tree, from, new Map(roots.map((rootId) => [rootId, tagsOf(rootId)]))));
  }

  /** Does nothing for the first picture. */
  copyTagsFromPrevious(item: UploadQueueItem): void {
    const tree = this.#batch.tagTree.peek();
    const items = this.#batch.items.peek();
    const previous = items[items.indexOf(item) - 1];
    if (!tree || !previous) return;
    const own = (this.#batch.config.peek()?.requiredTags ?? []).filter(({ isOwn }) => isOwn);
    const ownNames = own.map(({ rootName }) => rootName);
    const roots = new Set([...previous.tags.ids.peek()].map((id) => tree.rootTagIdOf(id)));
    atOnce(() => {
      for (const rootId of roots) {
        if (rootId === undefined || ownNames.includes(tree.tagById(rootId)?.chineseName ?? '')) continue;
        item.tags.replaceFamily(tree, rootId, previous.tags.idsUnder(tree, rootId));
      }
      this.#saves.edit(item, { draftEdited: true });
    });
  }

  confirmGuesses(item: UploadQueueItem): void {
    const { handledGuesses, tagSuggestion } = item.now;
    this.#saves.edit(item, {
      handledGuesses: new Set([...handledGuesses, ...tagSuggestion.guesses.values()]),
    });
  }

  /** Tags that the user has asked for anew: they replace the chosen ones. */
  applyLocalModelTags(item: UploadQueueItem, suggestion: AutoTagSuggestion, before: TagSelection): void {
    atOnce(() => applyAskedSuggestion(item, suggestion, this.#batch.tagTree.peek(), before));
    this.#saves.schedule(item);
  }

  /** The families that still have to be chosen from before the picture may be published. */
  missingRequiredTags(item: UploadQueueItem): string[] {
    const tree = this.#batch.tagTree.value;
    const rules = this.#batch.rules.value;
    return tree ? item.tags.missingRequiredRoots(tree, (name) => rules.requiredModeOf(name)) : [];
  }
}
