import { asJsonMap, textOrEmpty } from '../../src/net/json.ts';
import { type Tag, tagsOf } from '../catalog/tags.ts';
import { badRequest, type Call, type Json, Refusal, type StoredFile } from '../core/area.ts';
import { nextMoment } from '../core/moments.ts';
import { publishFile } from '../core/picture-files.ts';
import { readFlag, wholeOf } from '../core/read-fields.ts';
import { textOf } from '../core/values.ts';
import { markOf, newPictureId, type Picture } from '../works/picture.ts';
import { placeFor } from '../works/places.ts';
import { readTags } from '../works/read-tags.ts';
import type { Pose, Work } from '../works/work.ts';
import { archiveFor } from './archive.ts';
import type { UploadDesk } from './desk.ts';
import { type Draft, readRotation } from './drafts.ts';
import { type Photo, readPhoto } from './read-photo.ts';

interface Source {
  readonly file: StoredFile;
  readonly photo: Photo;
  readonly draft?: Draft;
}

/** Makes a work of a draft, or of each picture that comes with the request. */
export async function publish(desk: UploadDesk, call: Call): Promise<Json> {
  const { body, userId } = call;
  if (readFlag(body, 'from_draft')) {
    const draft = desk.drafts.get(body.upload_draft_id, userId);
    return accept(desk, call, [{ file: desk.drafts.fileOf(draft), photo: draft.photo, draft }]);
  }
  return desk.tickets.withFiles(call, 'files', 'upload', async (files) => {
    if (files.length === 0) throw badRequest('请选择一张图片。');
    const sources = files.map(async (file) => ({ file, photo: await readPhoto(file) }));
    return accept(desk, call, await Promise.all(sources));
  });
}

/** Without a wait: either all of it happens, or nothing. */
function accept(desk: UploadDesk, { body, userId }: Call, sources: readonly Source[]): Json {
  const { store } = desk.context;
  const tags = readTags(store, textOf(body.tags).split(',').filter(Boolean));
  const turns = (readRotation(body.rotation_degrees ?? 0) / 90 + 4) % 4;
  const placeId = wholeOf(body.place_id) ?? null;
  if (placeId !== null && !placeFor(store, placeId, userId)) {
    throw badRequest('这个地点已经不存在，请重新选择。');
  }
  const hasOriginal = readFlag(body, 'original_archive');
  const archive = archiveFor(desk, userId);
  if (hasOriginal && !archive.allowed) throw new Refusal(403, 'membership_required', archive.message);
  const isAi = readFlag(body, 'is_ai_artwork');
  const mark = markFor(desk, userId, textOf(body.watermark));

  const made = sources.map(({ file, photo, draft }) => {
    const [width, height] = turns % 2 ? [photo.height, photo.width] : [photo.width, photo.height];
    const picture: Picture = { id: newPictureId(), width, height, turns, mark, hasOriginal };
    const hasLighting = draft !== undefined && readFlag(body, 'lighting_from_draft');
    const work: Work = {
      id: desk.works.newId(),
      ownerId: userId,
      createdAt: nextMoment(desk.context),
      title: titleFrom(tagsOf(store), tags),
      // Somebody has to look at it when the maker contradicts the file.
      state: photo.hasAiLabel && !isAi ? 'in_review' : 'public',
      picture,
      tags,
      placeId,
      lightingUrl: hasLighting ? publishLighting(desk, draft) : '',
      params: photo.params,
      areParamsPublic: readFlag(body, 'shooting_params_public'),
      pose: draft?.pose ? readPose(draft.pose) : null,
      isAi,
      hasAiLabel: photo.hasAiLabel && isAi,
      isKeptFromTraining: readFlag(body, 'training_opt_out'),
      likes: [],
      favorites: [],
      views: [],
    };
    desk.storing.add(work, store.keepFile(file, photo.ending));
    if (draft) desk.drafts.remove(draft);
    return work;
  });
  const isInReview = made.some(({ state }) => state === 'in_review');
  return {
    image_ids: made.map(({ id }) => id),
    review_pending: isInReview,
    review_message: isInReview ? '图片带有 AI 生成标识，审核通过后公开。' : '',
  };
}

/** Clients say which of the two marks they mean; "0" is none. */
function markFor(desk: UploadDesk, userId: number, mode: string): string {
  if (mode !== '1' && mode !== '2') return '';
  return markOf(desk.accounts.get(userId), mode === '2' ? 'id' : 'nickname');
}

const titleFrom = (tags: readonly Tag[], ids: readonly number[]): string =>
  ids
    .slice(0, 2)
    .map((id) => tags.find((tag) => tag.tag_id === id)?.name)
    .join(' · ');

function publishLighting({ context }: UploadDesk, { lighting }: Draft): string {
  const file = context.store.findFile(lighting);
  return file ? publishFile(context.store, file, lighting.split('.').pop() ?? '') : '';
}

/** Steps come as texts, or as objects that hold one. */
function readPose(pose: Json): Pose {
  const steps = Array.isArray(pose.guidance_steps) ? pose.guidance_steps : [];
  return {
    summary: textOf(pose.pose_summary),
    steps: steps.map((step) => textOrEmpty(asJsonMap(step).text ?? step)),
    start: textOf(pose.guidance_start),
    note: textOf(pose.photographer_note),
    warning: textOf(pose.warning),
    sketchUrl: '',
  };
}
