import { tagsOf } from '../catalog/tags.ts';
import { openGet, type Route } from '../core/area.ts';
import { describeDetail } from './describe-work.ts';
import type { WorkDesk } from './desk.ts';
import { placesOf } from './places.ts';

/** One work, and where it was made. */
export const detailRoutes = ({ works, context }: WorkDesk): Route[] => [
  openGet('/api/image/:id/detail', ({ params, userId }) => {
    const work = works.get(params.id ?? '', userId);
    if (userId) works.do(work, 'views', userId);
    return { image: describeDetail(work, userId, tagsOf(context.store)) };
  }),

  openGet('/api/image/:id/place', ({ params, userId }) => {
    const { placeId } = works.get(params.id ?? '', userId);
    return { place: placesOf(context.store).find((one) => one.place_id === placeId) ?? null };
  }),
];
