/*
 * Serves a user's unpublished pictures: it takes them in, lists and changes them, hands out their
 * files and lighting diagrams, and suggests tags and places. Each route finds drafts through the
 * user's id, so a foreign draft looks like a missing one. Facts read from the photo at creation
 * are kept with the draft, and later suggestions draw on them instead of reading the picture
 * again. Changes go through `Drafts`, which owns the records and removes their files.
 */
import { tagsOf } from '../catalog/tags.ts';
import {
  badRequest,
  type Call,
  get,
  type Json,
  notFound,
  post,
  RawReply,
  type Route,
  remove,
  type StoredFile,
} from '../core/area.ts';
import { shownTypeOf, withoutTraces } from '../core/picture-files.ts';
import type { UploadDesk } from './desk.ts';
import type { Draft } from './drafts.ts';
import { placesNear } from './nearby-places.ts';
import { type Photo, readPhoto } from './read-photo.ts';
import { suggestTags } from './suggest-tags.ts';

const base = '/api/upload-drafts';
export const draftFileUrl = (id: string): string => `${base}/${id}/file`;

/**
 * `private` keeps the answer out of shared caches, since a draft belongs to one user. The 86400
 * seconds are one day in that user's own browser.
 */
const privateFile = (type = '', file: StoredFile) =>
  new RawReply(200, { 'content-type': type, 'cache-control': 'private, max-age=86400' }, file);

/**
 * The client's view of a draft. The owner's id and the names of stored files stay out; of the
 * lighting diagram it tells only whether there is one.
 */
const describe = (draft: Draft): Json => ({
  draft_id: draft.id,
  name: draft.name,
  size_bytes: draft.size,
  queue_order: draft.queue_order,
  watermark: draft.watermark,
  is_ai_artwork: draft.is_ai_artwork,
  has_ai_label: draft.photo.hasAiLabel,
  rotation_degrees: draft.rotation_degrees,
  place_id: draft.place_id,
  pose: draft.pose,
  has_lighting: draft.lighting !== '',
  draft_edited: draft.draft_edited,
  selected_tag_ids: draft.selected_tag_ids,
  shooting_params_public: draft.shooting_params_public,
});

/** Drafts, and the tags and places that the service suggests for them. */
export const draftRoutes = (desk: UploadDesk): Route[] => {
  const { drafts, accounts, tickets } = desk;
  const { store } = desk.context;
  const draftOf = ({ params, userId }: Call) => drafts.get(params.id, userId);

  /** Uses the photo's position only with the user's consent. */
  const placesFor = ({ position }: Photo, userId: number) =>
    position && accounts.get(userId).preferences.photoLocation
      ? placesNear(store, userId, position)
      : { around: [] };

  // The ticket's purpose has to be 'draft': a token opened for 'upload' is refused here.
  const create = (call: Call): Promise<Json> =>
    tickets.withFiles(call, 'file', 'draft', async ([file]) => {
      if (!file) throw badRequest('请选择一张图片。');
      // Read before anything is stored, so a photo that can't be read leaves no draft behind.
      const photo = await readPhoto(file);
      const { at, around } = placesFor(photo, call.userId);
      const { preferences } = accounts.get(call.userId);
      // These choices override the defaults in `add`, which refuses with 409 before it keeps the
      // file if the user already has 50 readable drafts.
      const draft = drafts.add(call.userId, file, photo, {
        watermark: preferences.watermark !== 'none',
        shooting_params_public: preferences.shootingParamsPublic,
        place_id: at?.place_id ?? null,
      });
      return {
        persisted: true,
        draft_id: draft.id,
        ai_detected: photo.hasAiLabel,
        has_ai_label: photo.hasAiLabel,
        place_auto: at !== undefined,
        place: at ?? null,
        place_suggestions: around,
      };
    });

  return [
    get(base, ({ userId }) => {
      // `readable` returns a fresh array, so sorting it in place doesn't disturb the stored order.
      // With 5 drafts of which one has a truncated file, the reply holds 4 items and an
      // `unavailable_count` of 1.
      const readable = drafts.readable(userId);
      return {
        items: readable.sort((a, b) => a.queue_order - b.queue_order).map(describe),
        unavailable_count: drafts.of(userId).length - readable.length,
      };
    }),
    post(base, (call) => {
      // Throws before `create` starts, so a refused user's files are never taken in.
      desk.admit(call);
      return create(call);
    }),
    remove(base, ({ userId }) => {
      // A filtered copy, which makes removal during the loop possible: `remove` splices the stored
      // array, and looping over that one would skip every second draft.
      const own = drafts.of(userId);
      for (const draft of own) drafts.remove(draft);
      return { deleted: own.length };
    }),

    post(`${base}/:id`, (call) => {
      // All given fields are read before one is assigned. A change with a new `watermark` and a
      // rotation of 45 is refused as a whole and leaves the draft as it was.
      drafts.change(draftOf(call), call.body);
      return {};
    }),
    // The request may be repeated: deleting a missing draft succeeds too.
    remove(`${base}/:id`, ({ params, userId }) => {
      const draft = drafts.of(userId).find((one) => one.id === params.id);
      if (draft) drafts.remove(draft);
      return {};
    }),
    get(`${base}/:id/file`, (call) => {
      const draft = draftOf(call);
      // `fileOf` refuses with 409 when the file is gone or its size differs from the recorded one.
      return privateFile(draft.photo.type, drafts.fileOf(draft));
    }),

    get(`${base}/:id/auto-tags`, (call) => ({
      enabled: true,
      ...suggestTags(tagsOf(store), draftOf(call).photo.colours),
    })),
    get(`${base}/:id/place-suggestions`, (call) => ({
      place_suggestions: placesFor(draftOf(call).photo, call.userId).around,
    })),

    post(`${base}/:id/lighting`, async (call) => {
      const file = call.files.find((one) => one.field === 'file');
      if (!file) throw badRequest('请选择一张灯位图。');
      const { bytes, ending } = await withoutTraces(file);
      // `draftOf` runs first, as the first argument. For an unknown draft it throws before
      // `keepBytes`, so no file is stored that nothing refers to. `setLighting` then removes the
      // previous diagram.
      drafts.setLighting(draftOf(call), store.keepBytes(bytes, ending));
      // The same path answers GET with the diagram, so the request's own path serves as its URL.
      return { lighting_url: call.path };
    }),
    get(`${base}/:id/lighting`, (call) => {
      const { lighting } = draftOf(call);
      const file = store.findFile(lighting);
      if (!file) throw notFound('这张图片没有灯位图。');
      return privateFile(shownTypeOf(lighting), file);
    }),
    remove(`${base}/:id/lighting`, (call) => {
      drafts.setLighting(draftOf(call), '');
      return {};
    }),

    post('/api/ai-local-tag', ({ body, userId }) => {
      // Gives the same suggestions as the auto-tags route, but also as one flat list: a root with
      // tag 3 and a multiple choice with tags 5 and 8 become [3, 5, 8].
      const { roots, multi } = suggestTags(tagsOf(store), drafts.get(body.draft_id, userId).photo.colours);
      const single = Object.values(roots).map(({ tag_id }) => tag_id);
      const several = Object.values(multi).flatMap(({ tag_ids }) => tag_ids);
      return {
        tag_ids: [...single, ...several],
        local_model_review: { run_id: `run-${body.draft_id}`, categories: { ...roots, ...multi } },
      };
    }),
  ];
};
