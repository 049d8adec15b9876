import { mergeChanges } from '../../state/merge-changes.ts';
import { isSameValue } from '../../state/merge-rows.ts';
import type { TagTree } from '../../state/tag-catalogue.ts';
import { type DraftChoices, type DraftEntry, placeOf } from '../upload-draft.ts';
import type { UploadQueueItem } from './upload-item.ts';

export const choicesOf = ({ now, tags }: UploadQueueItem): DraftChoices => ({
  watermark: now.watermark,
  isAiArtwork: now.isAiArtwork,
  rotationDegrees: now.rotationDegrees,
  placeId: now.place?.placeId,
  pose: now.pose,
  draftEdited: now.draftEdited,
  selectedTagIds: [...tags.ids.peek()].sort((a, b) => a - b),
  shootingParamsPublic: now.shootingParamsPublic,
});

/**
 * Takes over what another phone has changed in the draft. Changes of this phone that are not saved yet stay.
 */
export function takeDraftAsItIs(item: UploadQueueItem, draft: DraftEntry, tree: TagTree | undefined): void {
  // A part of a collage has a lighting diagram of its own.
  if (!item.now.uncutDraft?.isCollage) takeLighting(item, draft);
  const { isDraftSaved, place, placeSetByHand, savedChoices, shootingParamsPublic, unansweredChoices } =
    item.now;
  const own = choicesOf(item);
  // Not every service keeps this field: where it is missing, the value of this phone counts.
  const complete = (choices: DraftChoices) => ({
    ...choices,
    shootingParamsPublic: choices.shootingParamsPublic ?? shootingParamsPublic,
  });
  const there = complete(draft.choices);
  // Without `savedChoices` nobody knows what another phone has changed: unsaved choices of this one all stay.
  const known = savedChoices ? complete(savedChoices) : isDraftSaved ? own : there;
  const before = { ...known, ...sentFromHere(there, unansweredChoices) };
  if (savedChoices && isSameValue(savedChoices, there)) return;
  const merged = mergeChanges(own, before, there, [['selectedTagIds']]);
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
    savedChoices: there,
  });
  // Automatic tags are only on this phone: they are replaced when tags are chosen on another one.
  if (!tree || isSameValue(before.selectedTagIds, there.selectedTagIds)) return;
  const { selectedTagIds } = there;
  const merge = () => item.tags.savableTagIds(tree, before.selectedTagIds, selectedTagIds);
  item.tags.replace(tree, isDraftSaved ? selectedTagIds : merge());
}

/** Values that an unanswered save of this phone may have set: they are no changes of another one. */
const sentFromHere = (there: DraftChoices, unanswered: readonly DraftChoices[]): Partial<DraftChoices> =>
  Object.fromEntries(
    Object.entries(there).filter(([key, value]) =>
      unanswered.some((sent) => isSameValue(sent[key as keyof DraftChoices], value)),
    ),
  );

/** A diagram that the draft doesn't have yet stays: it will be sent. */
function takeLighting(item: UploadQueueItem, { hasLighting }: DraftEntry): void {
  const { isDraftSaved, lighting, lightingOnDraft, savedChoices } = item.now;
  const isRemoved = lightingOnDraft && !hasLighting && (isDraftSaved || savedChoices !== undefined);
  const isAdded = !lighting && !lightingOnDraft && hasLighting;
  if (isRemoved || isAdded) item.change({ lighting: undefined, lightingOnDraft: hasLighting });
}
