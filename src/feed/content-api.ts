/*
 * Sends the requests for searches, tags, the home page and articles, and turns the loose JSON
 * replies into typed values. Each method builds its query, passes the caller's `signal` on so that
 * the request can be aborted, and reads the reply field by field. Missing or malformed fields
 * mostly become empty texts, empty lists or zero, so one bad entry doesn't spoil a reply. The
 * class keeps no state besides the API client.
 */
import { parseRegionList, type Region } from '../account/editors/regions.ts';
import { hearingOfFollows } from '../artwork/follows.ts';
import { fetchImagePage, type ImagePage } from '../artwork/image-page.ts';
import { readWorks } from '../artwork/read-works.ts';
import type { Work } from '../artwork/work.ts';
import type { ApiClient } from '../net/api-client.ts';
import { unreadableReply } from '../net/api-error.ts';
import { asJsonMapList, isJsonObject, type JsonObject, jsonIntOrNull, textOrEmpty } from '../values/json.ts';
import { type FeedQuery, toQueryParams } from './feed-query.ts';
import { type FeaturedTag, type HomeSections, readFeaturedTag } from './home/home-sections.ts';

/** A tag as the service names it in a search or a suggestion. */
export interface TagMatch {
  readonly tagId: number;
  readonly name: string;
}

export const readTagMatches = (list: unknown): TagMatch[] =>
  asJsonMapList(list).flatMap(({ tag_id, name }) => {
    const tagId = jsonIntOrNull(tag_id);
    // An entry without a usable id is dropped, as nothing could be searched with it. A missing
    // name only becomes an empty text.
    return tagId === undefined ? [] : { tagId, name: textOrEmpty(name) };
  });

/** The tags that the service finds for a keyword. */
export interface KeywordSearchResult {
  /**
   * Empty when the service finds nothing or sends no list.
   */
  readonly matched: readonly TagMatch[];
  /** The tag to search for. */
  readonly bestTagId: number | undefined;
}

/**
 * The largest number of tags sent along when asking for related ones.
 */
const mostRelatedTo = 8;

export interface ArticlePage {
  readonly items: readonly JsonObject[];
  /**
   * The page that the service says it sent, or the requested one if it doesn't say. The next page
   * is counted from it.
   */
  readonly page: number;
  readonly hasMore: boolean;
}

/**
 * The requests behind the feed, the search and the articles. Replies may lack `ok`: only `ok: false` counts
 * as a failure.
 */
export class ContentApi {
  readonly #api: ApiClient;

  constructor(api: ApiClient) {
    this.#api = api;
  }

  /** One page of the image search, from the start or after a cursor. */
  fetchImagePage(query: FeedQuery, cursor?: string, signal?: AbortSignal): Promise<ImagePage> {
    // The query is the same for every page; only the cursor, passed separately, moves the search
    // on.
    const options = { requireOk: false, query: toQueryParams(query), signal };
    return fetchImagePage(this.#api, '/api/images', cursor, options);
  }

  /** A few works that carry the tag. */
  fetchTagSampleImages(tagId: number, signal?: AbortSignal): Promise<readonly Work[]> {
    // Query values are texts, numbers included. The order is random, so repeated calls can bring
    // different works.
    const query = { tags: String(tagId), sort: 'random', limit: '4', count: '0', lang: 'zh' };
    const options = { requireOk: false, query, signal };
    // The callback only says where in the reply the works are; `worksIn` turns that list into
    // `Work` objects.
    return readWorks(this.#api, '/api/images', options, (reply, worksIn) => worksIn(reply.items));
  }

  async searchKeywords(keyword: string, signal?: AbortSignal): Promise<KeywordSearchResult> {
    const options = { requireOk: false, query: { q: keyword, lang: 'zh' }, signal };
    const reply = await this.#api.requestJson('GET', '/api/app/v1/search/keywords', options);
    // Without a readable `best_tag_id` the result is undefined, so callers must be ready for
    // matches without a best one.
    return { matched: readTagMatches(reply.matched), bestTagId: jsonIntOrNull(reply.best_tag_id) };
  }

  /** Tags that others have searched together with these. */
  async fetchRelatedTags(tagIds: readonly number[], signal?: AbortSignal): Promise<readonly TagMatch[]> {
    // Ids below 1 go first and the rest is cut after that, so invalid ids don't use up places: 0,
    // 5, 7 is sent as '5,7'.
    const tags = tagIds.filter((id) => id >= 1).slice(0, mostRelatedTo);
    // With no tag left there is nothing to relate to, so no request is sent.
    if (tags.length === 0) return [];
    const options = { requireOk: false, query: { tags: tags.join(','), limit: '6', lang: 'zh' }, signal };
    const reply = await this.#api.requestJson('GET', '/api/tags/related', options);
    // Stricter than the other methods: a reply that lacks `ok` gives no tags here, even if it
    // holds items.
    return reply.ok === true ? readTagMatches(reply.items) : [];
  }

  async fetchRegions(text: string, signal?: AbortSignal): Promise<readonly Region[]> {
    const options = { requireOk: false, query: { q: text }, signal };
    return parseRegionList((await this.#api.requestJson('GET', '/api/regions', options)).items);
  }

  /** The tags that are searched most at present. */
  async fetchTrendingTags(signal?: AbortSignal): Promise<readonly TagMatch[]> {
    const options = { requireOk: false, query: { limit: '8', lang: 'zh' }, signal };
    return readTagMatches((await this.#api.requestJson('GET', '/api/tags/trending', options)).items);
  }

  fetchFeaturedTags(signal?: AbortSignal): Promise<readonly FeaturedTag[]> {
    const options = { requireOk: false, query: { lang: 'zh' }, signal };
    // `worksIn` takes a list, so the single cover is wrapped in one and its first work taken out
    // again. A cover that can't be read leaves undefined for `readFeaturedTag` to deal with.
    return readWorks(this.#api, '/api/home/featured-tags', options, ({ items }, worksIn) =>
      asJsonMapList(items).map((item) => readFeaturedTag(item, worksIn([item.cover])[0])),
    );
  }

  fetchHomeSections(signal?: AbortSignal): Promise<HomeSections> {
    // Created once, before the request, and shared by all creators in the reply.
    const hear = hearingOfFollows(this.#api);
    const options = { requireOk: false, query: { lang: 'zh' }, signal };
    return readWorks(this.#api, '/api/app/v1/home', options, (reply, worksIn) => ({
      creators: asJsonMapList(reply.creators).map((creator) => {
        // Anything but a real `true` counts as not following, a missing field included.
        const isFollowing = creator.is_following === true;
        // A creator without a readable id stays in the list with the id 0.
        const userId = jsonIntOrNull(creator.user_id) ?? 0;
        // Gives the creator's `follow` from the id and what this reply says about it, instead of
        // handing the bare flag to the page.
        const follow = hear(userId, { isFollowing, isSelf: creator.is_self === true });
        return {
          follow,
          name: textOrEmpty(creator.display_name),
          avatarUrl: textOrEmpty(creator.avatar_url),
          imageCount: jsonIntOrNull(creator.image_count) ?? 0,
          works: worksIn(creator.works),
        };
      }),
      notices: asJsonMapList(reply.notices),
      articles: asJsonMapList(reply.articles),
    }));
  }

  async fetchArticles(page: number, signal?: AbortSignal): Promise<ArticlePage> {
    const options = { requireOk: false, query: { page: String(page) }, signal };
    const reply = await this.#api.requestJson('GET', '/api/app/v1/articles', options);
    // `has_more` must be a real `true`; otherwise the list ends here, so an incomplete reply can't
    // cause endless paging.
    return {
      items: asJsonMapList(reply.items),
      page: jsonIntOrNull(reply.page) ?? page,
      hasMore: reply.has_more === true,
    };
  }

  async fetchArticle(id: number, signal?: AbortSignal): Promise<JsonObject> {
    const options = { requireOk: false, signal };
    const { article } = await this.#api.requestJson('GET', `/api/app/v1/articles/${id}`, options);
    // Unlike a list, a single article has no sensible empty form, so a reply without an article
    // object is thrown as an error although the request itself succeeded. The caller then shows a
    // failure instead of a blank page.
    if (!isJsonObject(article)) throw unreadableReply(200);
    return article;
  }
}
