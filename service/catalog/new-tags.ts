import { badRequest, type Call, post, Refusal, type Route } from '../core/area.ts';
import { dropUsers, type HasLeft } from '../core/leavers.ts';
import { readFlag, readTrimmed, wholeOf } from '../core/read-fields.ts';
import { areSimilar } from '../core/similar-names.ts';
import type { Store } from '../core/store.ts';
import { type Tag, tagLine, tagsOf } from './tags.ts';

/**
 * Where people may add tags: below these roots, and below the service's own tags only down to a depth. The
 * lower a permission level, the more it allows; every user has the one that is needed.
 */
export const tagAddRules = {
  enabled: true,
  roots: ['角色', '场景', '姿势'],
  locked_depth: { 角色: 3, 场景: 3, 姿势: 1 } as Readonly<Record<string, number>>,
  permission_level: 4,
  default_min_permission: 4,
  endpoint: '/api/tags',
};

/** The most tags that one user can add: every client loads them all. */
const mostAdded = 1000;

/** How many each user has added. */
const addedTags = (store: Store) => store.section<Record<string, number>>('added-tags', () => ({}));

const canAddBelow = (line: readonly Tag[]): boolean => {
  const [root, parent] = [line[0], line.at(-1)];
  if (!root || !parent || !tagAddRules.roots.includes(root.name_zh) || parent.add_restricted) return false;
  return parent.is_custom === true || line.length - 1 < (tagAddRules.locked_depth[root.name_zh] ?? Infinity);
};

/** Adds a tag. When there are similar ones, the user has to confirm that another is meant. */
function addTag(store: Store, { body, userId }: Call): Tag {
  const tags = tagsOf(store);
  const name = readTrimmed(body, 'name', 'Tag 名称', 40);
  if (!name) throw badRequest('请填写 Tag 名称。');
  const line = tagLine(tags, wholeOf(body.parent_tag_id) ?? null);
  if (!canAddBelow(line)) throw badRequest('这里不能新增 Tag。');

  const parent = line.at(-1)!;
  const siblings = tags.filter((tag) => tag.parent_tag_id === parent.tag_id);
  if (readFlag(body, 'confirm_new')) {
    // A tag of this name that exists here already is returned: the request may be a retry.
    const same = siblings.find((tag) => tag.name_zh === name);
    if (same) return same;
  } else {
    const lines = tags.filter((tag) => areSimilar(tag.name_zh, name)).map((tag) => tagLine(tags, tag.tag_id));
    const candidates = lines
      .filter((one) => one.length > 1 && one[0] === line[0])
      .map((one) => ({
        tag_id: one.at(-1)?.tag_id,
        name: one.at(-1)?.name,
        path: one.map((tag) => tag.name).join(' › '),
      }));
    if (candidates.length > 0) throw new Refusal(409, 'similar_tags', '已存在相似 Tag', { candidates });
  }
  const added = addedTags(store);
  const count = (added[userId] ?? 0) + 1;
  if (count > mostAdded) throw badRequest('你新增的 Tag 太多了，请使用已有的 Tag。');
  added[userId] = count;
  const place = { parent_tag_id: parent.tag_id, sort_order: siblings.length };
  // What stands beside characters is one too.
  const closed = siblings.some((tag) => tag.add_restricted) && { add_restricted: true };
  const tag = { tag_id: tags.length + 1, ...place, name, name_zh: name, is_custom: true, ...closed };
  tags.push(tag);
  return tag;
}

export function forgetTagMakers(store: Store, hasLeft: HasLeft): void {
  dropUsers(addedTags(store), hasLeft);
}

export const newTagRoutes = (store: Store): Route[] => [
  post(tagAddRules.endpoint, (call) => ({ tag: addTag(store, call) })),
];
