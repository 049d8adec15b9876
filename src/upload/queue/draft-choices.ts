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
 * The draft may have been described on another phone since: that counts, but for what was changed here and is not saved
 * yet.
 */
export function takeDraftAsItIs(item: UploadQueueItem, draft: DraftEntry, tree: TagTree | undefined): void {
  // A part of a collage has its own.
  if (!item.now.uncutDraft?.isCollage) takeLighting(item, draft);
  const { isDraftSaved, place, placeSetByHand, savedChoices, shootingParamsPublic, unansweredChoices } =
    item.now;
  const own = choicesOf(item);
  // What a service doesn't keep is as it is here.
  const complete = (choices: DraftChoices) => ({
    ...choices,
    shootingParamsPublic: choices.shootingParamsPublic ?? shootingParamsPublic,
  });
  const there = complete(draft.choices);
  // Where nobody knows what the service had before, a picture that isn't saved stays as it is here.
  const known = savedChoices ? complete(savedChoices) : isDraftSaved ? own : there;
  const before = { ...known, ...sentFromHere(there, unansweredChoices) };
  if (savedChoices && isSameValue(savedChoices, there)) return;
  const merged = mergeChanges(own, before, there, ['selectedTagIds']);
  const isPlaceOwn = merged.placeId === own.placeId;
  item.change({
    watermark: merged.watermark,
    isAiArtwork: merged.isAiArtwork,
    rotationDegrees: merged.rotationDegrees,
    place: isPlaceOwn ? place : placeOf(merged),
    // Removed there, it doesn't come back from the photo.
    placeSetByHand: placeSetByHand || !isPlaceOwn,
    pose: merged.pose,
    poseOnDraft: there.pose !== undefined,
    draftEdited: merged.draftEdited,
    shootingParamsPublic: merged.shootingParamsPublic,
    savedChoices: there,
  });
  // Tags that the service has recognised stand only here: they go when others are chosen there.
  if (!tree || isSameValue(before.selectedTagIds, there.selectedTagIds)) return;
  const { selectedTagIds } = there;
  const merge = () => item.tags.savableTagIds(tree, before.selectedTagIds, selectedTagIds);
  item.tags.replace(tree, isDraftSaved ? selectedTagIds : merge());
}

/** What this phone itself may have put there was not changed on another one. */
const sentFromHere = (there: DraftChoices, unanswered: readonly DraftChoices[]): Partial<DraftChoices> =>
  Object.fromEntries(
    Object.entries(there).filter(([key, value]) =>
      unanswered.some((sent) => isSameValue(sent[key as keyof DraftChoices], value)),
    ),
  );

/** One that the draft doesn't have yet is on its way there. */
function takeLighting(item: UploadQueueItem, { hasLighting }: DraftEntry): void {
  const { isDraftSaved, lighting, lightingOnDraft, savedChoices } = item.now;
  const isRemoved = lightingOnDraft && !hasLighting && (isDraftSaved || savedChoices !== undefined);
  const isAdded = !lighting && !lightingOnDraft && hasLighting;
  if (isRemoved || isAdded) item.change({ lighting: undefined, lightingOnDraft: hasLighting });
}
