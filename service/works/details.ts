/*
 * Serves two read requests for a single work: the data for its own page, and the addresses for a
 * full-screen viewer with the ids of the works before and after it. Both look the work up through
 * the desk's works. The page also records a view, while the viewer changes nothing but accepts a
 * work that was taken down.
 */
import { type Json, openGet, type Route } from '../core/area.ts';
import { pictureUrl } from '../samples/pictures.ts';
import type { WorkDesk } from './desk.ts';
import { isOriginalOpen, type Work } from './work.ts';
import { deedOf } from './work-book.ts';
import { listOf } from './work-lists.ts';

/** The addresses of all sizes, for a picture that fills the screen. */
const sizesOf = (work: Work, userId: number): Json => {
  const { id } = work.picture;
  return {
    thumb_url: pictureUrl(id, 'thumb'),
    display_url: pictureUrl(id),
    high_url: pictureUrl(id, 'high'),
    original_url: isOriginalOpen(work, userId) ? pictureUrl(id, 'original') : '',
    media_sources: { low_view: pictureUrl(id, 'low-view') },
  };
};

/** One work, alone and among those beside it. */
export const detailRoutes = (desk: WorkDesk): Route[] => [
  openGet('/api/image/:id/detail', ({ params, userId }) => {
    const work = desk.works.get(params.id ?? '', userId);
    // A guest has the id 0 and leaves no view.
    if (userId) desk.works.do(work, 'views', userId);
    return { image: desk.describeDetail(work, userId) };
  }),

  openGet('/api/app/v1/images/:id/viewer', ({ params, query, userId }) => {
    const found = desk.works.find(params.id ?? '');
    // A taken-down work is used as found instead of going through `get`, so that the viewer can
    // still report its state and offer to remove the favorite.
    const isTakenDown = found?.state === 'taken_down';
    const work = isTakenDown ? found : desk.works.get(params.id ?? '', userId);
    const list = listOf(desk, query, userId);
    // Without a list in the query, or at either end of one, an id is undefined and so is missing
    // from the JSON reply.
    const { before, after } = list ? desk.neighbours(list, work) : {};
    return {
      image_id: work.id,
      state: isTakenDown ? 'taken_down' : 'normal',
      can_unfavorite: isTakenDown && deedOf(work, 'favorites', userId) !== undefined,
      prev_id: before?.id,
      next_id: after?.id,
      image: isTakenDown ? {} : sizesOf(work, userId),
    };
  }),
];
