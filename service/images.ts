import { type CreateArea, get, notFound, openGet, RawReply, type StoredFile } from './core/area.ts';
import { nothingToForget } from './core/leavers.ts';
import { OpenPictures } from './works/open-pictures.ts';
import { untouchedFile } from './works/uploaded-picture.ts';

const reply = (content: Uint8Array | StoredFile, type: string) =>
  new RawReply(200, { 'content-type': type, 'cache-control': 'public, max-age=604800, immutable' }, content);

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
          isOwn && (untouchedFile(context.store, work.picture) ?? (await pictures.draw(id, 'original')));
        if (!file) throw notFound('图片不存在。');
        return new RawReply(200, { 'content-type': file.type, 'cache-control': 'private' }, file.content);
      }),
      openGet('/images/storage/:id/:size', async ({ params }) => {
        const drawn = await pictures.draw(params.id ?? '', params.size ?? '');
        if (!drawn) throw notFound('图片不存在。');
        return reply(drawn.content, drawn.type);
      }),

      openGet('/images/files/:name', ({ params }) => {
        const file = pictures.file(params.name ?? '');
        if (!file) throw notFound('图片不存在。');
        return reply(file.content, file.type);
      }),
    ],
  };
};
