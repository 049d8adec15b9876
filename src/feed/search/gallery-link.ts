/*
 * Turns the query of a gallery link into a search, with defaults for what is absent or unreadable.
 */
import { jsonIntOrNull } from '../../values/json.ts';
import { type FeedSort, feedSorts } from '../feed-query.ts';

/** The search that a link to the gallery asks for. */
export interface GalleryLink {
  readonly keyword: string;
  readonly tagIds: readonly number[];
  readonly sort: FeedSort;
}

export function readGalleryLink(query: URLSearchParams): GalleryLink {
  // `tags` wins over `tag` even when empty, since `??` skips only null.
  const tags = query.get('tags') ?? query.get('tag') ?? '';
  return {
    keyword: (query.get('q') ?? '').trim(),
    tagIds: tags.split(',').flatMap((id) => jsonIntOrNull(id) ?? []),
    sort: feedSorts.find(([sort]) => sort === query.get('sort'))?.[0] ?? 'random',
  };
}
