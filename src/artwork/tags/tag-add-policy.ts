import type { TagTree } from '../../state/tag-catalogue.ts';
import {
  asJsonMap,
  asStringList,
  isJsonObject,
  type JsonObject,
  jsonIntOrNull,
  textOrEmpty,
} from '../../values/json.ts';

const usualLevels = [0, 1, 2, 4, 8, 16, 32, 64];

/**
 * Below which tags the user may add new ones. The lower a permission number, the more it allows; 0 allows
 * nobody.
 */
export class TagAddPolicy {
  readonly #json: JsonObject;

  constructor(json: JsonObject) {
    this.#json = json;
  }

  /** The service's path for new tags. */
  get endpoint(): string {
    return textOrEmpty(this.#json.endpoint) || '/api/tags';
  }

  /** Whether a tag may be added right below this one. */
  canAddUnder(tree: TagTree, tagId: number): boolean {
    const { enabled, roots, locked_depth, permission_level } = this.#json;
    const tag = tree.tagById(tagId);
    const root = tree.tagById(tree.rootTagIdOf(tagId) ?? 0);
    if (enabled !== true || !tag || !root || !asStringList(roots).includes(root.chineseName)) return false;
    const { add_restricted, is_custom, min_add_permission } = tag.json;
    if (add_restricted === true || (typeof add_restricted === 'number' && add_restricted !== 0)) return false;
    // Tags that users have added are never locked.
    const lockedFrom = jsonIntOrNull(asJsonMap(locked_depth)[root.chineseName]);
    const isLocked = lockedFrom !== undefined && tree.ancestorPathIds(tagId).length >= lockedFrom;
    if (isLocked && is_custom !== true && is_custom !== 1) return false;
    const needed = this.#knownLevel(jsonIntOrNull(min_add_permission));
    return needed > 0 && (jsonIntOrNull(permission_level) ?? 128) <= needed;
  }

  #knownLevel(level: number | undefined): number {
    const { levels, default_min_permission } = this.#json;
    const own = Array.isArray(levels) && levels.length > 0 ? levels.map(jsonIntOrNull) : usualLevels;
    const usual = jsonIntOrNull(default_min_permission) ?? 4;
    return level !== undefined && own.includes(level) ? level : usual;
  }
}

/** The rules of an upload configuration; without them no tag can be added. */
export const tagAddPolicyFromJson = (value: unknown): TagAddPolicy | undefined =>
  isJsonObject(value) ? new TagAddPolicy(value) : undefined;
