/*
 * Serves the articles of one Editorial, both as a list in pages of short descriptions and singly
 * with their full blocks.
 */
import { type CreateArea, openGet } from '../core/area.ts';
import { nothingToForget } from '../core/leavers.ts';
import { idOf, wholeOf } from '../core/read-fields.ts';
import { Editorial } from './editorial.ts';

const perPage = 6;

/** Articles by pages, and one whole. */
export const createArticles: CreateArea = (context) => {
  const editorial = new Editorial(context);
  return {
    forget: nothingToForget,
    routes: [
      openGet('/api/app/v1/articles', ({ query }) => {
        // A missing page counts as the first, and so do zero and negative ones.
        const page = Math.max(wholeOf(query.get('page')) ?? 1, 1);
        // Page 2 ends at 12 and shows entries 6 to 11, with more to come only if there are over
        // 12. A page past the end is an empty list, not an error.
        const end = page * perPage;
        const items = editorial.articles.slice(end - perPage, end).map((one) => editorial.describe(one));
        return { items, page, has_more: editorial.articles.length > end };
      }),

      openGet('/api/app/v1/articles/:id', (call) => {
        const article = editorial.get(idOf(call));
        return { article: { ...editorial.describe(article), blocks: article.blocks } };
      }),
    ],
  };
};
