/*
 * Joins the routes for tags, new tags and regions into one area over a shared store.
 */
import { type CreateArea, openGet } from '../core/area.ts';
import { forgetTagMakers, newTagRoutes } from './new-tags.ts';
import { regionRoutes } from './regions.ts';
import { addCrowd, closeCharacters, type Tag, tagsOf } from './tags.ts';

/** The tags and regions from which users choose. */
export const createCatalog: CreateArea = ({ store, switches }) => {
  // This runs when the area is created, before its routes can answer, so they work on tags that
  // are already put right.
  closeCharacters(store.found<Tag[]>('tags') ?? []);
  return {
    forget: (hasLeft) => forgetTagMakers(store, hasLeft),
    routes: [
      openGet('/api/catalog/tags', () => {
        const tags = tagsOf(store);
        if (switches.large_catalogue) addCrowd(tags);
        return { tags };
      }),
      ...newTagRoutes(store),
      ...regionRoutes,
    ],
  };
};
