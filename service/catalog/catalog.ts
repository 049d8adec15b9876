import { type CreateArea, openGet } from '../core/area.ts';
import { regionRoutes } from './regions.ts';
import { tagsOf } from './tags.ts';

/** What all areas choose from: tags and regions. */
export const createCatalog: CreateArea = ({ store }) => ({
  routes: [openGet('/api/catalog/tags', () => ({ tags: tagsOf(store) })), ...regionRoutes],
});
