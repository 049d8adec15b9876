import type { TagSelection } from '../../artwork/tags/tag-selection.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import { asJsonMap, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';
import type { UploadConfig } from '../upload-config.ts';
import type { AutoTagSuggestion, UploadQueueItem } from './upload-item.ts';

/**
 * Reads the tags that the service recognised in a picture. A certain one counts as a guess if the user has to
 * confirm the tags of its family. Without `rootOf` the reply's keys are taken as the families' ids.
 */
export function parseAutoTagSuggestion(
  reply: JsonObject,
  needsConfirm: (rootId: number) => boolean,
  rootOf?: (tagId: number) => number | undefined,
): AutoTagSuggestion {
  const automatic = new Map<number, number>();
  const guesses = new Map<number, number>();
  const multi = new Map<number, readonly number[]>();
  if (reply.enabled === false) return { automatic, guesses, multi };
  for (const [key, entry] of Object.entries(asJsonMap(reply.roots))) {
    const { tag_id, state } = asJsonMap(entry);
    const tagId = jsonIntOrNull(tag_id);
    if (tagId === undefined) continue;
    const rootId = rootOf ? rootOf(tagId) : jsonIntOrNull(key);
    if (rootId === undefined) continue;
    const isGuess = state === 'guess' || (state === 'auto' && needsConfirm(rootId));
    if (isGuess) guesses.set(rootId, tagId);
    else if (textOrEmpty(state) === 'auto') automatic.set(rootId, tagId);
  }
  for (const [key, entry] of Object.entries(asJsonMap(reply.multi))) {
    const { tag_ids } = asJsonMap(entry);
    const ids = Array.isArray(tag_ids) ? tag_ids.flatMap((id) => jsonIntOrNull(id) ?? []) : [];
    if (ids.length === 0) continue;
    const rootId = rootOf ? rootOf(ids[0]!) : jsonIntOrNull(key);
    if (rootId !== undefined) multi.set(rootId, rootOf ? ids.filter((id) => rootOf(id) === rootId) : ids);
  }
  return { automatic, guesses, multi };
}

export const suggestionFromReply = (
  reply: JsonObject,
  config: UploadConfig | undefined,
  tree: TagTree | undefined,
): AutoTagSuggestion =>
  parseAutoTagSuggestion(
    reply,
    (rootId) => {
      const name = tree?.tagById(rootId)?.chineseName ?? '';
      return config?.requiredTags.find(({ rootName }) => rootName === name)?.needsConfirm ?? false;
    },
    tree && ((id) => tree.rootTagIdOf(id)),
  );

/** The suggested tags by family, without those that the catalogue doesn't have there. */
function tagsByRoot(tree: TagTree, suggestion: AutoTagSuggestion): [rootId: number, ids: number[]][] {
  const { automatic, guesses, multi } = suggestion;
  const single = [...automatic, ...guesses].map(([rootId, id]): [number, number[]] => [rootId, [id]]);
  return [...single, ...multi]
    .map(([rootId, ids]): [number, number[]] => [
      rootId,
      ids.filter((id) => tree.tagById(id) && tree.rootTagIdOf(id) === rootId),
    ])
    .filter(([, ids]) => ids.length > 0);
}

/** For tags that nobody has asked for: once the user has changed the tags, they stay as they are. */
export function applySuggestion(
  item: UploadQueueItem,
  suggestion: AutoTagSuggestion,
  tree: TagTree | undefined,
): void {
  item.change({ tagSuggestion: suggestion });
  if (tree && !item.now.draftEdited) fillFamilies(item.tags, suggestion, tree);
}

/** Chooses the suggested tags in families where nothing is chosen yet. */
export function fillFamilies(tags: TagSelection, suggestion: AutoTagSuggestion, tree: TagTree): void {
  for (const [rootId, ids] of tagsByRoot(tree, suggestion))
    if (!tags.hasSelectionUnder(tree, rootId)) tags.replaceFamily(tree, rootId, ids);
}

/** For tags that the user asked for: they replace those chosen `before` the request, not later ones. */
export function applyAskedSuggestion(
  item: UploadQueueItem,
  suggestion: AutoTagSuggestion,
  tree: TagTree | undefined,
  before: TagSelection,
): void {
  item.change({ tagSuggestion: suggestion, handledGuesses: new Set() });
  if (!tree) return;
  const untouched = tagsByRoot(tree, suggestion).filter(
    ([rootId]) => String(before.idsUnder(tree, rootId)) === String(item.tags.idsUnder(tree, rootId)),
  );
  for (const [rootId, ids] of untouched) item.tags.replaceFamily(tree, rootId, ids);
}
