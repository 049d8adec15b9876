import type { ApiClient } from '../../net/api-client.ts';
import { ApiError } from '../../net/api-error.ts';
import { loadTags, type Tag, TagTree } from '../../state/tag-catalogue.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import type { CharacterStep } from './order-record.ts';

/** All tags, with the root of the characters. When they can't be loaded, a message says so. */
export async function loadCharacters(
  client: ApiClient,
): Promise<{ readonly tree: TagTree; readonly root: Tag } | undefined> {
  try {
    const tree = new TagTree(await loadTags(client));
    const root = tree.roots.find((tag) => tag.chineseName === '角色' || tag.displayName === '角色');
    if (root) return { tree, root };
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
  }
  showSnackMessage('读取角色 Tag 失败，可以直接手填角色名。');
  return undefined;
}

/** The chosen tags from the top of the tree down, without the root. */
export const characterPath = (tree: TagTree, ids: readonly number[]): CharacterStep[] =>
  ids.slice(1).map((tag_id) => ({ tag_id, name: tree.tagById(tag_id)?.chineseName ?? '' }));
