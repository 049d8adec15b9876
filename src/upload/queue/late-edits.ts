import type { ArtworkApi } from '../../artwork/artwork-api.ts';
import { ApiError, fateOf } from '../../net/api-error.ts';
import type { UploadContext } from './upload-context.ts';
import type { SentWork, UploadQueueItem } from './upload-item.ts';
import { isUnclear } from './upload-session.ts';

export interface EditingContext extends UploadContext {
  readonly artworks: ArtworkApi;
}

/** The user's choices for the work, as they are sent with it. */
export function wantedWork({ batch }: UploadContext, { now, tags }: UploadQueueItem): SentWork {
  const tree = batch.tagTree.peek();
  return {
    tagIds: tree ? tags.savableTagIds(tree) : [...tags.ids.peek()],
    isAiArtwork: now.isAiArtwork,
    watermark: now.watermark,
    shootingParamsPublic: now.shootingParamsPublic,
    placeId: now.place?.placeId,
    rotationDegrees: now.rotationDegrees,
  };
}

/**
 * For a work whose publishing request got no reply at first: sends the changes that the user has made since
 * that request. False when one of them gets no clear reply, and the caller has to try again.
 */
export async function sendLateEdits(context: EditingContext, item: UploadQueueItem): Promise<boolean> {
  const { messages, session } = context;
  for (const edit of lateEdits(context, item)) {
    if (session.isOver) return false;
    try {
      await edit();
    } catch (error) {
      if (session.isOver || isUnclear(error)) return false;
      if (!(error instanceof ApiError)) throw error;
      // A refused change doesn't stop the others.
      messages.say(error.message);
    }
  }
  return !session.isOver;
}

function lateEdits(context: EditingContext, item: UploadQueueItem): (() => Promise<unknown>)[] {
  const { artworks } = context;
  const { imageIds, sent } = item.now;
  const wanted = wantedWork(context, item);
  const textOf = (one: SentWork, key: keyof SentWork) =>
    String(key === 'tagIds' ? one.tagIds.toSorted((a, b) => a - b) : one[key]);
  const isChanged = (...keys: (keyof SentWork)[]) =>
    sent.some((one) => keys.some((key) => textOf(one, key) !== textOf(wanted, key)));
  const { tagIds: tags, isAiArtwork: is_ai_artwork, watermark } = wanted;
  const edits = imageIds.flatMap((id) => [
    isChanged('tagIds', 'isAiArtwork', 'watermark') &&
      (() => artworks.updateImageTags(id, { tags, is_ai_artwork, watermark })),
    isChanged('shootingParamsPublic') &&
      (() => artworks.setShootingParamsPublic(id, wanted.shootingParamsPublic)),
    isChanged('placeId') && (() => artworks.setImagePlace(id, wanted.placeId ?? null)),
  ]);
  return [...edits.filter((edit) => edit !== false), ...turns(context, item, wanted)];
}

/**
 * A rotation must not be sent twice: each one is noted as done before its request, and taken back only when
 * the service says that it failed.
 */
function turns({ artworks }: EditingContext, item: UploadQueueItem, { rotationDegrees }: SentWork) {
  // Each new try was sent only because the service knew of no work yet: the work comes from the last one.
  const turned = item.now.sent.at(-1)?.rotationDegrees ?? rotationDegrees;
  const degrees = (rotationDegrees - turned + 720) % 360;
  const step = degrees === 270 ? -90 : 90;
  return Array.from({ length: degrees === 270 ? 1 : degrees / 90 }, (_, index) => async () => {
    const { imageIds, sent } = item.now;
    const reached = turned + step * (index + 1);
    item.change({ sent: sent.map((one) => ({ ...one, rotationDegrees: reached })) });
    for (const id of imageIds) {
      await artworks.rotateImage(id, step).catch((error: unknown) => {
        if (id === imageIds[0] && fateOf(error) !== 'unknown') item.change({ sent });
        throw error;
      });
    }
  });
}
