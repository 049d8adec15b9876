import { ApiError } from '../../net/api-error.ts';
import {
  asJsonMapList,
  asStringList,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';

export interface SimilarTag {
  readonly tagId: number;
  readonly label: string;
}

/** Why a new tag was not added at first: these look like it. */
export interface SimilarTags {
  readonly message: string;
  readonly candidates: readonly SimilarTag[];
}

/** The whole path where the service sends it, for a name may stand in several families. */
export const similarTagLabel = ({ path, names, name, tag_id }: JsonObject): string =>
  textOrEmpty(path) ||
  (Array.isArray(names) ? asStringList(names).join(' › ') : '') ||
  textOrEmpty(name ?? tag_id);

/** The similar tags for which the service has refused a new one; `undefined` for any other error. */
export function readSimilarTags(error: unknown): SimilarTags | undefined {
  if (!(error instanceof ApiError) || error.status !== 409 || error.code !== 'similar_tags') return undefined;
  const candidates = asJsonMapList(error.details.candidates).flatMap((json) => {
    const tagId = jsonIntOrNull(json.tag_id);
    return tagId === undefined ? [] : [{ tagId, label: similarTagLabel(json) }];
  });
  return { message: textOrEmpty(error.details.message) || '已存在相似 Tag', candidates };
}
