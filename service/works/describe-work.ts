/*
 * Turns stored works into the JSON that clients read, in a short form for lists and a longer one
 * for a work's own page. The long form spreads the short one first and adds its own fields, so a
 * change for lists reaches the detail page too. The user id passed in, 0 for a guest, decides the
 * like and favorite flags, the capabilities, and whether the original, the shooting parameters and
 * the pose are sent.
 */
import { type Tag, tagLine } from '../catalog/tags.ts';
import type { Json } from '../core/area.ts';
import { pictureUrl } from '../samples/pictures.ts';
import { isOriginalOpen, type Pose, type Work } from './work.ts';
import { deedOf } from './work-book.ts';

/**
 * The addresses and the size of a work's picture. Nobody gets the address of a picture that was taken down.
 */
function describePicture({ picture, state, isUnmeasured }: Work): Json {
  const { id, width, height } = picture;
  // The two keys stay, with empty values, so clients find the same fields as for other works;
  // sources, size and ratio are left out.
  if (state === 'taken_down') return { image_url: '', thumb_url: '' };
  const addresses = { image_url: pictureUrl(id), thumb_url: pictureUrl(id, 'thumb') };
  // Leaves before the size is read, so a width and height that nobody measured never reach a
  // client as facts.
  if (isUnmeasured) return addresses;
  // The ratio is width to height: 6000 by 8000 gives 0.75.
  return {
    ...addresses,
    media_sources: {
      thumb: pictureUrl(id, 'thumb'),
      standard: pictureUrl(id),
      high: pictureUrl(id, 'high'),
      low_card: pictureUrl(id, 'low-card'),
      low_view: pictureUrl(id, 'low-view'),
    },
    media_width: width,
    media_height: height,
    aspect_ratio: width / height,
  };
}

/** What the caller may do with the work; guests may only look. */
function capabilitiesOf(work: Work, userId: number): Json {
  // A guest's id of 0 is ruled out first, so it can never match an owner.
  const isSignedIn = userId !== 0;
  const isOwn = isSignedIn && work.ownerId === userId;
  const isShown = work.state !== 'taken_down';
  // Reactions need the state 'public', which is stricter than not being taken down: a work in
  // review can be edited by its owner, but nobody can like it.
  const canReact = isSignedIn && work.state === 'public';
  return {
    is_own: isOwn,
    can_like: canReact,
    can_favorite: canReact,
    can_add_to_queue: canReact,
    can_report: canReact && !isOwn,
    can_edit_tags: isOwn && isShown,
    can_manage_lighting: isOwn && isShown,
    can_delete: isOwn,
    can_retrieve_original: isOwn && isShown && work.picture.hasOriginal === true,
    can_pose_view: isSignedIn && isShown,
    can_pose_generate: isOwn && isShown && !work.pose,
    can_pose_regenerate: isOwn && isShown && work.pose !== null,
  };
}

/** A work as lists send it to this user. */
export const describeWork = (work: Work, userId: number, tags: readonly Tag[]): Json => ({
  image_id: work.id,
  ...describePicture(work),
  uploader_id: work.ownerId,
  tags: work.tags.flatMap((id) => {
    // The name comes from the last tag of the line and the color from the first. An id with an
    // empty line yields an empty array, which flatMap drops, so the work is sent without that tag.
    const line = tagLine(tags, id);
    return line.length > 0 ? { tag_id: id, name: line.at(-1)?.name, color: line[0]?.color } : [];
  }),
  is_liked: deedOf(work, 'likes', userId) !== undefined,
  is_favorite: deedOf(work, 'favorites', userId) !== undefined,
  like_count: work.likes.length,
  has_lighting: work.lightingUrl !== '',
  review_pending: work.state === 'in_review',
  taken_down: work.state === 'taken_down',
  capabilities: capabilitiesOf(work, userId),
});

/** How people were posed; the lines are the steps for clients that show nothing else. */
export const describePose = (pose: Pose | null): Json => ({
  has_pose_analysis: pose !== null,
  pose: pose && {
    pose_summary: pose.summary,
    guidance_steps: pose.steps,
    guidance_start: pose.start,
    photographer_note: pose.note,
    warning: pose.warning,
  },
  pose_guidance_lines: pose ? pose.steps.map((step, index) => `${index + 1}. ${step}`) : [],
  pose_sketch_url: pose?.sketchUrl ?? '',
});

/** A work as its own page shows it. */
export const describeDetail = (work: Work, userId: number, tags: readonly Tag[]): Json => {
  const { picture, params, areParamsPublic } = work;
  // One answer serves both the address and the flag below, so they cannot contradict each other.
  const hasOriginal = isOriginalOpen(work, userId);
  return {
    ...describeWork(work, userId, tags),
    lighting_url: work.lightingUrl,
    original_url: hasOriginal ? pictureUrl(picture.id, 'original') : '',
    original_viewable: hasOriginal,
    watermark: Boolean(picture.mark),
    is_ai_artwork: work.isAi === true,
    has_ai_label: work.hasAiLabel === true,
    shooting_params: areParamsPublic || work.ownerId === userId ? params : null,
    shooting_params_public: areParamsPublic,
    ...describePose(userId === 0 ? null : work.pose),
  };
};
