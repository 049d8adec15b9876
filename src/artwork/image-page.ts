import type { ApiClient, RequestOptions } from '../net/api-client.ts';
import type { ListPage } from '../state/paged-list.ts';
import { isJsonObject, type JsonObject, jsonIntOrNull, textOrEmpty } from '../values/json.ts';
import { readWorks } from './read-works.ts';
import type { Work } from './work.ts';

/** What guests cannot do with a search. */
export interface GuestSearchLimits {
  readonly detail: boolean;
  readonly more: boolean;
  readonly sort: boolean;
}

/** One page of works, as every list of the service sends it. */
export interface ImagePage {
  readonly items: readonly Work[];
  readonly nextCursor: string;
  readonly hasMore: boolean;
  readonly total: number | undefined;
  readonly guestSearchLimits: GuestSearchLimits | undefined;
}

export function parseGuestSearchLimits(value: unknown): GuestSearchLimits | undefined {
  if (!isJsonObject(value)) return undefined;
  return { detail: value.detail === true, more: value.more === true, sort: value.sort === true };
}

/** The first page of a list, or the one after `cursor`. `readMore` reads what else the reply tells. */
export function fetchImagePage<More extends object = object>(
  client: ApiClient,
  path: string,
  cursor: string | undefined,
  { query, ...options }: RequestOptions,
  readMore?: (reply: JsonObject) => More,
): Promise<ImagePage & More> {
  const asked = { ...options, query: { lang: 'zh', ...query, ...(cursor && { cursor }) } };
  return readWorks(client, path, asked, (reply: JsonObject, worksIn) => ({
    items: worksIn(reply.items),
    nextCursor: textOrEmpty(reply.next_cursor),
    hasMore: reply.has_more === true,
    total: jsonIntOrNull(reply.total),
    guestSearchLimits: parseGuestSearchLimits(reply.guest_search_limits),
    ...(readMore?.(reply) as More),
  }));
}

/** There is a next page only when the reply has both `hasMore` and a cursor. */
export const listPageOf = ({ items, total, hasMore, nextCursor }: ImagePage): ListPage<Work> => ({
  items,
  total,
  next: (hasMore && nextCursor) || undefined,
});
