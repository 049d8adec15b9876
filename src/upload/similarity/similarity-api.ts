import { fetchShownImage } from '../../images/fetch-image.ts';
import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { asJsonMapList, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../values/json.ts';

/** A picture that waits to be published, and one that looks the same. */
export interface SimilarityMatch {
  readonly draftId: string;
  readonly link: string;
  /** "library": a published work of the user. "draft": another picture that waits. */
  readonly kind: string;
  /** Empty for works. */
  readonly matchDraftId: string;
  readonly matchLink: string;
}

export interface SimilarityStatus {
  /** "running", "complete", or a failure. */
  readonly state: string;
  readonly message: string;
  readonly done: number;
  readonly total: number;
  /** Some pictures could not be compared, or are missing at the service. */
  readonly isPartial: boolean;
  readonly matches: readonly SimilarityMatch[];
}

function statusFromJson(json: JsonObject): SimilarityStatus {
  const count = (value: unknown) => jsonIntOrNull(value) ?? 0;
  return {
    state: textOrEmpty(json.state),
    message: textOrEmpty(json.message),
    done: count(json.done),
    total: count(json.total),
    isPartial: count(json.failed) > 0 || count(json.missing) > 0,
    matches: asJsonMapList(json.results).flatMap(({ draft_id, url, matches }) =>
      asJsonMapList(matches).map((match) => ({
        draftId: textOrEmpty(draft_id),
        link: textOrEmpty(url),
        kind: textOrEmpty(match.kind),
        matchDraftId: textOrEmpty(match.draft_id),
        matchLink: textOrEmpty(match.url),
      })),
    ),
  };
}

const path = '/api/upload-similarity';

/** Asks the service which pictures were uploaded before. */
export class SimilarityApi {
  readonly #api: ApiClient;

  constructor(api: ApiClient) {
    this.#api = api;
  }

  /** Returns the token for `fetchStatus`. */
  async startCheck(draftIds: readonly string[], signal: AbortSignal): Promise<string> {
    const options = { body: { draft_ids: draftIds }, signal };
    const token = textOrEmpty((await this.#api.requestJson('POST', path, options)).token);
    if (!token) throw new ApiError(502, 'similarity_failed', '检查失败');
    return token;
  }

  async fetchStatus(token: string, signal: AbortSignal): Promise<SimilarityStatus> {
    return statusFromJson(
      await this.#api.requestJson('GET', `${path}/${encodeURIComponent(token)}`, { signal }),
    );
  }

  /** `undefined` when it can't be loaded: the user can answer without seeing it. */
  async fetchImage(link: string, signal: AbortSignal): Promise<Blob | undefined> {
    const url = this.#api.hosts.parseTrustedUrl(link);
    const bytes = url && (await fetchShownImage(this.#api, url, signal).catch(() => undefined));
    return bytes && new Blob([bytes]);
  }
}
