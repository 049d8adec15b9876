import { type CreateArea, get, notFound, openGet, RawReply, type StoredFile } from './core/area.ts';
import { nothingToForget } from './core/leavers.ts';
import { shownTypeOf } from './core/picture-files.ts';
import { samplePictures } from './samples/pictures.ts';
import { drawSize, untouchedFile } from './works/uploaded-picture.ts';
import { WorkBook } from './works/work-book.ts';

const reply = (content: Uint8Array | StoredFile, type: string) =>
  new RawReply(200, { 'content-type': type, 'cache-control': 'public, max-age=604800, immutable' }, content);

/** Pictures of works, those that the samples show elsewhere, and what people have uploaded. */
export const createImages: CreateArea = (context) => {
  const works = new WorkBook(context);

  /** A work that was taken down has no picture. */
  const workWith = (id: string) =>
    works.all.find((one) => one.picture.id === id && one.state !== 'taken_down');

  const draw = (id: string, size: string) => {
    const sample = samplePictures.find((one) => one.id === id);
    const picture = workWith(id)?.picture ?? (sample && { ...sample, sample: id });
    return picture && drawSize(context.store, picture, size);
  };

  return {
    forget: nothingToForget,
    routes: [
      get('/images/storage/:id/file', async ({ params: { id = '' }, userId }) => {
        const work = workWith(id);
        const isOwn = work?.ownerId === userId;
        const file = isOwn && (untouchedFile(context.store, work.picture) ?? (await draw(id, 'original')));
        if (!file) throw notFound('图片不存在。');
        return new RawReply(200, { 'content-type': file.type, 'cache-control': 'private' }, file.content);
      }),
      openGet('/images/storage/:id/:size', async ({ params }) => {
        const drawn = await draw(params.id ?? '', params.size ?? '');
        if (!drawn) throw notFound('图片不存在。');
        return reply(drawn.content, drawn.type);
      }),

      openGet('/images/files/:name', ({ params }) => {
        const name = params.name ?? '';
        const type = shownTypeOf(name);
        const file = type && context.store.findFile(name);
        if (!file) throw notFound('图片不存在。');
        return reply(file, type);
      }),
    ],
  };
};
