import { type CreateArea, openGet } from '../core/area.ts';
import { nothingToForget } from '../core/leavers.ts';
import { newTagRoutes } from './new-tags.ts';
import { regionRoutes } from './regions.ts';
import { addCrowd, tagsOf } from './tags.ts';

/** What all areas choose from: tags and regions. */
export const createCatalog: CreateArea = ({ store, switches }) => ({
  forget: nothingToForget,
  routes: [
    openGet('/api/catalog/tags', () => {
      const tags = tagsOf(store);
      if (switches.large_catalogue) addCrowd(tags);
      return { tags };
    }),
    ...newTagRoutes(store),
    ...regionRoutes,
  ],
});
