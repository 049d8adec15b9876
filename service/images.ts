import { type CreateArea, notFound, openGet, RawReply, type StoredFile } from './core/area.ts';
import { samplePictures } from './samples/pictures.ts';
import { drawPicture } from './works/draw-picture.ts';
import type { Picture } from './works/picture.ts';
import { WorkBook } from './works/work-book.ts';

const types: Record<string, string> = {
  jpg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
};

const reply = (content: Uint8Array | StoredFile, type: string) =>
  new RawReply(200, { 'content-type': type, 'cache-control': 'public, max-age=604800, immutable' }, content);

/** Pictures of works, those that the samples show elsewhere, and what people have uploaded. */
export const createImages: CreateArea = (context) => {
  const works = new WorkBook(context);

  /** A work that was taken down has no picture. */
  const find = (id: string): Picture | undefined => {
    const sample = samplePictures.find((one) => one.id === id);
    return (
      works.all.find((work) => work.picture.id === id && work.state !== 'taken_down')?.picture ??
      (sample && { ...sample, sample: id })
    );
  };

  return {
    routes: [
      openGet('/images/storage/:id/:size', async ({ params }) => {
        const picture = find(params.id ?? '');
        const drawn = picture && (await drawPicture(picture, params.size ?? ''));
        if (!drawn) throw notFound('图片不存在。');
        return reply(drawn.content, drawn.type);
      }),

      openGet('/images/files/:name', ({ params }) => {
        const name = params.name ?? '';
        const type = types[name.split('.').pop() ?? ''];
        const file = type && context.store.findFile(name);
        if (!file) throw notFound('图片不存在。');
        return reply(file, type);
      }),
    ],
  };
};
