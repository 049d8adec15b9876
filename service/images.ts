import { type CreateArea, get, notFound, openGet, RawReply } from './core/area.ts';
import { nothingToForget } from './core/leavers.ts';
import type { Drawn } from './works/draw-picture.ts';
import { OpenPictures } from './works/open-pictures.ts';
import { untouchedFile } from './works/uploaded-picture.ts';

const forAll = 'public, max-age=604800, immutable';
const reply = ({ content, type }: Drawn, caching = forAll) =>
  new RawReply(200, { 'content-type': type, 'cache-control': caching }, content);

/** Pictures of works, those that the samples show elsewhere, and what people have uploaded. */
export const createImages: CreateArea = (context) => {
  const pictures = new OpenPictures(context);

  return {
    forget: nothingToForget,
    routes: [
      get('/images/storage/:id/file', async ({ params: { id = '' }, userId }) => {
        const work = pictures.workWith(id);
        const isOwn = work?.ownerId === userId;
        const file =
          isOwn &&
          (untouchedFile(context.store, work.picture) ?? (await pictures.draw(id, 'original', userId)));
        if (!file) throw notFound('图片不存在。');
        return reply(file, 'private');
      }),
      openGet('/images/storage/:id/:size', async ({ params: { id = '', size = '' }, userId }) => {
        const drawn = await pictures.draw(id, size, userId);
        if (!drawn) throw notFound('图片不存在。');
        // Only the owner gets the original of a picture with a watermark: it must not stay in the cache for
        // the phone's next user.
        const isForOwner = size === 'original' && pictures.workWith(id)?.picture.mark;
        return reply(drawn, isForOwner ? 'private' : forAll);
      }),

      openGet('/images/files/:name', ({ params }) => {
        const file = pictures.file(params.name ?? '');
        if (!file) throw notFound('图片不存在。');
        return reply(file);
      }),
    ],
  };
};
