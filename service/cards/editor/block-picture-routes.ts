/*
 * Lets users put pictures into blocks of their own card and take them out again. New pictures come
 * from an upload or from a work the desk finds for the user, and both ways end in the same two
 * helpers, one for a new block and one for an existing block. The helpers get a function that
 * hands over the pictures and call it only after their own checks, so a refused request doesn't
 * get as far as keeping an upload.
 */
import { badRequest, type Call, type Json, post, type Route, remove } from '../../core/area.ts';
import { chinaDay, wholeOf } from '../../core/read-fields.ts';
import { textOf, textsOf } from '../../core/values.ts';
import { kindOf, singlePictureTypes } from '../block-catalogue.ts';
import { type CardPicture, pictureTextsOf, reviewOf, type SavedBlock } from '../saved-card.ts';
import type { CardDesk } from '../shown-card.ts';
import { ownBlock } from './block-routes.ts';
import { addBlock } from './save-block.ts';
import type { Uploads } from './uploads.ts';

/** The pictures in the blocks of the user's own card. */
export function blockPictureRoutes(desk: CardDesk, uploads: Uploads): Route[] {
  const { book, members, context } = desk;

  const addWith = (call: Call, type: string, take: () => CardPicture): Json => {
    if (!singlePictureTypes.includes(type)) throw badRequest('没有这种图片版块。');
    const { config } = kindOf(type)!;
    const { userId } = call;
    const today = chinaDay(context.now());
    const block = addBlock(book.of(userId), type, members.isMember(userId), { config }, today);
    // Called after addBlock, so a block refused there leaves the picture untaken.
    const picture = take();
    block.pictures = [picture];
    return {
      block_id: block.block_id,
      review_pending: reviewOf(picture, context.now().getTime()) === 'pending',
    };
  };

  /** In a block for a single picture the new one replaces it; in others new ones are added at the end. */
  const put = (block: SavedBlock, count: number, take: () => readonly CardPicture[]): Json => {
    // An unknown type has no slots, so nothing can be put into such a block.
    const slots = kindOf(block.block_type)?.slots ?? 0;
    const kept = slots === 1 ? [] : block.pictures;
    if (count === 0) throw badRequest('请选择图片。');
    // Too many pictures are refused as a whole: with 9 slots and 7 pictures, 3 more add none.
    if (kept.length + count > slots) throw badRequest(`这个块最多放 ${slots} 张图片。`, 'slots_full');
    block.pictures = [...kept, ...take()];
    return {};
  };

  const upload = async (call: Call): Promise<Json> => {
    // Found before the upload is read, so a wrong block fails first.
    const block = ownBlock(book.of(call.userId), call);
    const { count, keep, refusals } = await uploads.pictures(call);
    return { ...put(block, count, keep), refusals };
  };

  const path = '/api/creator/blocks';
  return [
    post(`${path}/image`, async (call) => {
      const { keep } = await uploads.pictures(call);
      return addWith(call, textOf(call.body.block_type) || 'image', () => keep()[0]!);
    }),
    post(`${path}/ref`, (call) => {
      const { body, userId } = call;
      const picture = desk.ownWork(textOf(body.image_id), userId);
      return addWith(call, textOf(body.block_type), () => picture);
    }),
    post(`${path}/:id/images/batch`, upload),
    post(`${path}/:id/image`, upload),
    post(`${path}/:id/refs`, (call) => {
      // All ids are looked up before the block is changed.
      const pictures = textsOf(call.body.image_ids).map((id) => desk.ownWork(id, call.userId));
      return put(ownBlock(book.of(call.userId), call), pictures.length, () => pictures);
    }),
    remove(`${path}/:id/images/:index`, (call) => {
      const block = ownBlock(book.of(call.userId), call);
      const index = wholeOf(call.params.index) ?? -1;
      if (!block.pictures[index]) throw badRequest('这张图片已经删除。', 'image_gone');
      // Must come before the splice below, while the index still points at the picture being
      // removed. Texts and pictures lose the same position and so stay in step.
      block.config.images = pictureTextsOf(block).toSpliced(index, 1);
      block.pictures.splice(index, 1);
      return {};
    }),
  ];
}
