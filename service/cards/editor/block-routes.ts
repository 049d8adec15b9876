/*
 * Serves the creator's block list: adding, reordering, changing and deleting blocks, and paging
 * through public works for the picker. The block handlers fetch the caller's card with book.of and
 * change that object in place. The checks of a new or changed block lie in addBlock and
 * changeBlock, which get the day from the context's clock, read anew for each request.
 */
import { badRequest, type Call, get, notFound, post, type Route, remove } from '../../core/area.ts';
import { chinaDay, idOf, wholeOf } from '../../core/read-fields.ts';
import { textOf } from '../../core/values.ts';
import { blockById, type SavedBlock, type SavedCard } from '../saved-card.ts';
import type { CardDesk } from '../shown-card.ts';
import { publicWorksOf, thumbOf } from './editor-page.ts';
import { addBlock, changeBlock } from './save-block.ts';

const pickerPage = 30;

export function ownBlock(card: SavedCard, call: Call): SavedBlock {
  const block = blockById(card, idOf(call));
  if (!block) throw notFound('这个块已经删除。');
  return block;
}

/** Gives the named blocks their new order; what was added meanwhile keeps its place. */
function reorder(card: SavedCard, ids: readonly unknown[]): void {
  // Ids without a block drop out here. With blocks 1, 2, 3, 4 and ids 3, 99, 1 the queue is 3, 1:
  // the slot of block 1 takes 3, that of block 3 takes 1, and 2 and 4 stay put.
  const named = [...new Set(ids)].flatMap((id) => blockById(card, wholeOf(id)) ?? []);
  const moved = new Set(named);
  card.blocks = card.blocks.map((block) => (moved.has(block) ? named.shift()! : block));
}

/** The blocks of the user's own card. */
export function blockRoutes(desk: CardDesk): Route[] {
  const { book, members, context } = desk;
  const today = () => chinaDay(context.now());
  const path = '/api/creator/blocks';
  return [
    post(path, (call) => {
      const { userId, body } = call;
      const type = textOf(body.block_type);
      const block = addBlock(book.of(userId), type, members.isMember(userId), body, today());
      return { block_id: block.block_id };
    }),
    post(`${path}/reorder`, ({ userId, body }) => {
      if (!Array.isArray(body.ids)) throw badRequest('请求格式不正确。');
      reorder(book.of(userId), body.ids);
      return {};
    }),
    post(`${path}/:id`, (call) => {
      const block = ownBlock(book.of(call.userId), call);
      changeBlock(block, call.body, today());
      return { block };
    }),
    remove(`${path}/:id`, (call) => {
      const card = book.of(call.userId);
      const id = idOf(call);
      // A block that is deleted already is no error: a request can arrive twice.
      if (id < 1 || id > card.lastId) throw notFound('这个块不存在。');
      card.blocks = card.blocks.filter(({ block_id }) => block_id !== id);
      return {};
    }),

    get('/api/creator/picker/works', ({ userId, query }) => {
      const works = publicWorksOf(desk, userId);
      const offset = Math.max(wholeOf(query.get('offset')) ?? 0, 0);
      // With 70 works, offset 60 gives the last ten, next_offset 70 and has_more false. An offset
      // past the end is answered with an empty list and next_offset 70.
      const next_offset = Math.min(offset + pickerPage, works.length);
      return {
        items: works.slice(offset, next_offset).map(thumbOf),
        has_more: next_offset < works.length,
        next_offset,
      };
    }),
  ];
}
