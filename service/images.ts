import { type CreateArea, notFound, openGet, RawReply, type StoredFile } from './core/area.ts';
import { samplePictures } from './samples/pictures.ts';
import { WorkBook } from './works/work-book.ts';

const sampleFiles = import.meta.glob<string>('./samples/*.webp', { query: '?inline', import: 'default' });

/** The sizes that clients ask for, and the drawn one that answers. */
const sizes: Record<string, string> = {
  thumb: 'thumb',
  'low-card': 'thumb',
  'low-view': 'standard',
  standard: 'standard',
};

const types: Record<string, string> = {
  jpg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
};

const picture = (content: Uint8Array | StoredFile, type: string) =>
  new RawReply(200, { 'content-type': type, 'cache-control': 'public, max-age=604800, immutable' }, content);

async function sampleBytes(id = '', size = ''): Promise<Uint8Array> {
  const load = sampleFiles[`./samples/${id}-${sizes[size]}.webp`];
  if (!load) throw notFound('图片不存在。');
  const dataUrl = await load();
  return Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64');
}

/** Pictures of works, those that the samples show elsewhere, and what people have uploaded. */
export const createImages: CreateArea = (context) => {
  const works = new WorkBook(context);

  /** Which drawn picture has these bytes: a work that was taken down has none. */
  const sampleOf = (id: string): string | undefined =>
    works.all.find((work) => work.picture.id === id && work.state !== 'taken_down')?.picture.sample ??
    samplePictures.find((one) => one.id === id)?.id;

  return {
    routes: [
      openGet('/images/storage/:id/:size', async ({ params }) =>
        picture(await sampleBytes(sampleOf(params.id ?? ''), params.size), 'image/webp'),
      ),

      openGet('/images/files/:name', ({ params }) => {
        const name = params.name ?? '';
        const type = types[name.split('.').pop() ?? ''];
        const file = type && context.store.findFile(name);
        if (!file) throw notFound('图片不存在。');
        return picture(file, type);
      }),
    ],
  };
};
