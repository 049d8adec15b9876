import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { loadTagTree, type TagTree, treeWithTags } from '../../state/tag-catalogue.ts';
import { ArtworkApi } from '../artwork-api.ts';
import { readSimilarTags } from './similar-tags.ts';
import { showSimilarTagsDialog } from './similar-tags-dialog.tsx';
import type { TagAddPolicy } from './tag-add-policy.ts';

/** The result of adding a tag, with the message for the form. `ok` closes the form. */
export interface TagCreateResult {
  readonly ok: boolean;
  readonly message: string;
}

export const tagNotCreated: TagCreateResult = { ok: false, message: 'Tag 创建失败' };
/** No tag was added, and there is nothing to say about it. */
const leftAlone: TagCreateResult = { ok: false, message: '' };

interface TagCreation {
  readonly app: Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;
  readonly policy: TagAddPolicy;
  readonly tree: TagTree;
  readonly parentId: number;
  readonly name: string;
  /** The path of the screen that asks. */
  readonly returnTo: string;
  /** Fires when that screen closes. */
  readonly closed: AbortSignal;
  /** Called with the tag to choose, and a tree that has it. */
  readonly onCreated: (tree: TagTree, tagId: number) => void;
}

/**
 * Adds a tag to the catalogue. Where there are similar ones the user takes one of them, or says that it is
 * another.
 */
export async function createTagWithSimilarCheck(creation: TagCreation): Promise<TagCreateResult> {
  const { app, closed, returnTo } = creation;
  try {
    return await create(creation, false);
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    if (!closed.aborted) await app.handleApiErrorWithRecovery(error, { returnTo });
    return { ok: false, message: error.message };
  }
}

async function create(creation: TagCreation, isConfirmed: boolean): Promise<TagCreateResult> {
  const { app, policy, parentId, name, closed, onCreated } = creation;
  let tagId: number;
  try {
    tagId = await new ArtworkApi(app.api).createTag(policy.endpoint, { name, parentId, isConfirmed });
  } catch (error) {
    const similar = readSimilarTags(error);
    if (!similar) throw error;
    const choice = closed.aborted ? undefined : await showSimilarTagsDialog(similar);
    if (choice === 'new') return create(creation, true);
    return choice === undefined ? leftAlone : chooseExisting(creation, choice);
  }
  const tree = await loadTagTree(app.api, { force: true });
  if (!tree.tagById(tagId)) return tagNotCreated;
  onCreated(tree, tagId);
  return { ok: true, message: 'Tag 创建完成，国际化名称已生成。' };
}

async function chooseExisting(
  { app, tree, onCreated }: TagCreation,
  tagId: number,
): Promise<TagCreateResult> {
  const knowing = await treeWithTags(app.api, tree, [tagId]);
  if (!knowing.tagById(tagId)) return leftAlone;
  onCreated(knowing, tagId);
  return { ok: true, message: '' };
}
