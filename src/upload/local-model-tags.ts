/*
 * Checks a local model's reply and sorts its categories into single tags and lists of tags, the
 * shape that the first model's reply has.
 */
import { ApiError } from '../net/api-error.ts';
import { asJsonMap, isJsonObject, type JsonObject, textOrEmpty } from '../values/json.ts';

/** Converts the second model's reply into the format of the first one's. */
export function readLocalModelTags(reply: JsonObject): JsonObject {
  const { run_id, categories } = asJsonMap(reply.local_model_review);
  // An empty `tag_ids` list still counts as complete; a missing `run_id` or `categories` makes the
  // reply an error.
  const isComplete = Array.isArray(reply.tag_ids) && run_id != null && isJsonObject(categories);
  if (!isComplete)
    throw new ApiError(502, 'local_model_invalid_response', '本地模型返回的结果无效，请稍后重试。');
  const roots: Record<string, JsonObject> = {};
  const multi: Record<string, JsonObject> = {};
  for (const [key, value] of Object.entries(categories)) {
    const { state, tag_id, tag_ids } = asJsonMap(value);
    const stateText = textOrEmpty(state);
    // Without a state, `tag_ids` of 4 and 5 go to `multi`. State `auto` with `tag_id` 7 goes to
    // `roots`. A category with another state is dropped.
    if (!stateText && Array.isArray(tag_ids) && tag_ids.length > 0) multi[key] = { tag_ids };
    if (['auto', 'guess'].includes(stateText) && tag_id != null) roots[key] = { state: stateText, tag_id };
  }
  return { ok: true, enabled: true, roots, multi };
}
