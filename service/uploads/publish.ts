/*
 * Turns uploaded pictures into works, from a draft or from files sent with the request. Both ways
 * end in accept, which reads the form once and applies its choices to all the pictures. Whatever
 * can take time, such as decoding the files, is done before that call. The reply lists the new ids
 * and says whether a review is pending.
 */
import { withoutOwnNumber } from '../../src/artwork/shooting-notes.ts';
import { asJsonMap, textOrEmpty } from '../../src/values/json.ts';
import type { Watermark } from '../accounts/account.ts';
import { type Tag, tagsOf } from '../catalog/tags.ts';
import { badRequest, type Call, type Json, Refusal, type StoredFile } from '../core/area.ts';
import { nextMoment } from '../core/moments.ts';
import { openAddress } from '../core/picture-files.ts';
import { readFlag, wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { markFor, newPictureId } from '../works/picture.ts';
import { placeFor } from '../works/places.ts';
import { readTags } from '../works/read-tags.ts';
import type { Pose, Work } from '../works/work.ts';
import { archiveFor } from './archive.ts';
import type { UploadDesk } from './desk.ts';
import { type Draft, readRotation } from './drafts.ts';
import { type Photo, readPhoto } from './read-photo.ts';

/** How the form asks for a watermark. */
const watermarkModes: ReadonlyMap<string, Watermark> = new Map([
  ['1', 'nickname'],
  ['2', 'id'],
]);

/**
 * A picture ready to be published. Without a draft there is no lighting or pose to take over, and
 * the file has yet to be kept.
 */
interface Source {
  readonly file: StoredFile;
  readonly photo: Photo;
  readonly draft?: Draft;
}

/** Publishes a draft, or each picture that comes with the request. */
export async function publish(desk: UploadDesk, call: Call): Promise<Json> {
  const { body, userId } = call;
  if (readFlag(body, 'from_draft')) {
    const draft = desk.drafts.get(body.upload_draft_id, userId);
    return accept(desk, call, [{ file: desk.drafts.fileOf(draft), photo: draft.photo, draft }]);
  }
  return desk.tickets.withFiles(call, 'files', 'upload', async (files) => {
    if (files.length === 0) throw badRequest('请选择一张图片。');
    const sources = files.map(async (file) => ({ file, photo: await readPhoto(file) }));
    // Waits for all the pictures, so one unreadable file refuses the whole request before any work
    // is made.
    return accept(desk, call, await Promise.all(sources));
  });
}

/** The choices in the form, which override those of the draft. */
function readForm({ context, accounts, members }: UploadDesk, { body, userId }: Call) {
  const tags = readTags(context.store, textOf(body.tags).split(',').filter(Boolean));
  // A missing place becomes null and is accepted. An id that this user has no place for is
  // refused.
  const placeId = wholeOf(body.place_id) ?? null;
  if (placeId !== null && !placeFor(context.store, placeId, userId)) {
    throw badRequest('这个地点已经不存在，请重新选择。');
  }
  const hasOriginal = readFlag(body, 'original_archive');
  const archive = archiveFor(members, userId);
  // Thrown before accept changes anything, so a refused draft stays as it was.
  if (hasOriginal && !archive.allowed) throw new Refusal(403, 'membership_required', archive.message);
  // Turns are quarter turns from 0 to 3. Adding 4 keeps negative ones in range: -90 gives (-1 + 4)
  // % 4 = 3, the same as 270.
  return {
    tags,
    placeId,
    hasOriginal,
    turns: (readRotation(body.rotation_degrees ?? 0) / 90 + 4) % 4,
    mark: markFor(accounts.get(userId), watermarkModes.get(textOf(body.watermark)) ?? 'none'),
    isAi: readFlag(body, 'is_ai_artwork'),
    areParamsPublic: readFlag(body, 'shooting_params_public'),
    isKeptFromTraining: readFlag(body, 'training_opt_out'),
    hasLighting: readFlag(body, 'lighting_from_draft'),
  };
}

/** Without any `await`, so that it is done completely or not at all. */
function accept(desk: UploadDesk, call: Call, sources: readonly Source[]): Json {
  const { context, drafts, works, storing } = desk;
  // The names taken out here need work for each picture. The rest goes into the work unchanged.
  const { hasOriginal, turns, mark, hasLighting, ...chosen } = readForm(desk, call);
  const made = sources.map(({ file, photo, draft }) => {
    // An odd number of quarter turns swaps the sides: 4000 × 3000 with one turn becomes 3000 ×
    // 4000.
    const [width, height] = turns % 2 ? [photo.height, photo.width] : [photo.width, photo.height];
    const lighting = hasLighting ? draft?.lighting : '';
    // Lighting that the form doesn't ask for is cleared from the draft as well, before the draft
    // is released.
    if (draft && !lighting) drafts.setLighting(draft, '');
    const work: Work = {
      ...chosen,
      id: works.newId(),
      ownerId: call.userId,
      createdAt: nextMoment(context),
      title: titleFrom(tagsOf(context.store), chosen.tags),
      // The file is labelled as made by AI, and the user denies it: the work needs a review.
      state: photo.hasAiLabel && !chosen.isAi ? 'in_review' : 'public',
      picture: { id: newPictureId(), width, height, turns, hasOriginal, ...mark },
      lightingUrl: lighting ? openAddress(lighting) : '',
      params: photo.params,
      pose: draft?.pose ? readPose(draft.pose) : null,
      hasAiLabel: photo.hasAiLabel && chosen.isAi,
      likes: [],
      favorites: [],
      views: [],
    };
    // A draft has its file already, while a file from the request is kept now. The draft is
    // released only after its file has been handed on.
    storing.add(work, draft?.file ?? context.store.keepFile(file, photo.ending));
    if (draft) drafts.release(draft);
    return work;
  });
  // One picture in review is enough to mark the whole reply.
  const isInReview = made.some(({ state }) => state === 'in_review');
  return {
    image_ids: made.map(({ id }) => id),
    review_pending: isInReview,
    review_message: isInReview ? '图片带有 AI 生成标识，审核通过后公开。' : '',
  };
}

/**
 * Joins the names of the first two tags and ignores further ones. Without tags the title is empty.
 */
const titleFrom = (tags: readonly Tag[], ids: readonly number[]): string =>
  ids
    .slice(0, 2)
    .map((id) => tags.find((tag) => tag.tag_id === id)?.name)
    .join(' · ');

/** Steps may be texts, or objects with a `text`. */
function readPose(pose: Json): Pose {
  // Anything but a list counts as no steps.
  const steps = Array.isArray(pose.guidance_steps) ? pose.guidance_steps : [];
  return {
    summary: textOf(pose.pose_summary),
    // Clients number the steps themselves.
    steps: steps.map((step) => withoutOwnNumber(textOrEmpty(asJsonMap(step).text ?? step))),
    start: textOf(pose.guidance_start),
    note: textOf(pose.photographer_note),
    warning: textOf(pose.warning),
    sketchUrl: '',
  };
}
