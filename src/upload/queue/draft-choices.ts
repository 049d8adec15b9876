import { TagSelection } from '../../artwork/tags/tag-selection.ts';
import { mergeChanges } from '../../state/merge-changes.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import { type DraftChoices, type DraftEntry, placeOf } from '../upload-draft.ts';
import { fillFamilies } from './tag-suggestion.ts';
import type { UploadQueueItem } from './upload-item.ts';

const sorted = (ids: Iterable<number>) => [...ids].sort((a, b) => a - b);

export const choicesOf = ({ now, tags }: UploadQueueItem): DraftChoices => ({
  watermark: now.watermark,
  isAiArtwork: now.isAiArtwork,
  rotationDegrees: now.rotationDegrees,
  placeId: now.place?.placeId,
  pose: now.pose,
  draftEdited: now.draftEdited,
  selectedTagIds: sorted(tags.ids.peek()),
  shootingParamsPublic: now.shootingParamsPublic,
});

/** `undefined` while some of them are not saved: then all choices of this phone count. */
export const savedChoicesOf = (item: UploadQueueItem): DraftChoices | undefined =>
  item.now.isDraftSaved ? choicesOf(item) : undefined;

/**
 * Takes over what another phone has chosen. `saved` are the `savedChoicesOf` this one when the service was asked for the
 * draft: what was chosen here since then stays.
 */
export function takeDraftAsItIs(
  item: UploadQueueItem,
  draft: DraftEntry,
  tree: TagTree | undefined,
  saved: DraftChoices | undefined,
): void {
  // A part of a collage has a lighting diagram of its own.
  if (!item.now.uncutDraft?.isCollage) takeLighting(item, draft);
  if (!saved) return;
  const there = choicesThere(item, draft, tree);
  if (isSameValue(saved, there)) return;
  const { place, placeSetByHand } = item.now;
  const own = choicesOf(item);
  const merged = mergeChanges(own, saved, there, [['selectedTagIds']]);
  const isPlaceOwn = merged.placeId === own.placeId;
  item.change({
    watermark: merged.watermark,
    isAiArtwork: merged.isAiArtwork,
    rotationDegrees: merged.rotationDegrees,
    place: isPlaceOwn ? place : placeOf(merged),
    // A place that was removed on another phone is not set again from the photo.
    placeSetByHand: placeSetByHand || !isPlaceOwn,
    pose: merged.pose,
    poseOnDraft: there.pose !== undefined,
    draftEdited: merged.draftEdited,
    shootingParamsPublic: merged.shootingParamsPublic,
  });
  if (tree && !isSameValue(saved.selectedTagIds, there.selectedTagIds))
    item.tags.replace(tree, item.tags.savableTagIds(tree, saved.selectedTagIds, there.selectedTagIds));
}

/** The draft's choices, and in place of what it lacks those of this phone. */
function choicesThere(
  item: UploadQueueItem,
  { choices }: DraftEntry,
  tree: TagTree | undefined,
): DraftChoices {
  const { placeId, pose, rotationDegrees, shootingParamsPublic } = choicesOf(item);
  const tags = new TagSelection(choices.selectedTagIds);
  if (tree) tags.replace(tree, choices.selectedTagIds);
  // Automatic tags are not saved by themselves.
  if (tree && !choices.draftEdited) fillFamilies(tags, item.now.tagSuggestion, tree);
  return {
    ...choices,
    selectedTagIds: sorted(tags.ids.peek()),
    // Not every service keeps this field.
    shootingParamsPublic: choices.shootingParamsPublic ?? shootingParamsPublic,
    // The uncut draft of a collage has these for the whole picture.
    ...(item.now.uncutDraft?.isCollage && { placeId, pose, rotationDegrees }),
  };
}

/** A diagram that the draft doesn't have yet stays: it will be sent. */
function takeLighting(item: UploadQueueItem, { hasLighting }: DraftEntry): void {
  const { isDraftSaved, lighting, lightingOnDraft } = item.now;
  const isRemoved = lightingOnDraft && !hasLighting && isDraftSaved;
  const isAdded = !lighting && !lightingOnDraft && hasLighting;
  if (isRemoved || isAdded) item.change({ lighting: undefined, lightingOnDraft: hasLighting });
}
