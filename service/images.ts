import { type CreateArea, notFound, openGet, RawReply, type StoredFile } from './core/area.ts';
import { pictureUrl, type SampleWork, sampleWorks } from './samples/works.ts';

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

async function sampleBytes(id: string, size: string): Promise<Uint8Array> {
  const load = sampleFiles[`./samples/${id}-${sizes[size]}.webp`];
  if (!load) throw notFound('图片不存在。');
  const dataUrl = await load();
  return Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64');
}

const listed = (work: SampleWork) => ({
  image_id: work.id,
  title: work.title,
  image_url: pictureUrl(work.id),
  thumb_url: pictureUrl(work.id, 'thumb'),
  media_width: work.width,
  media_height: work.height,
  aspect_ratio: work.width / work.height,
  uploader_id: work.userId,
});

/** The same seed gives the same order. */
function shuffled<T>(items: readonly T[], seed: number): T[] {
  const mixed = [...items];
  let state = seed >>> 0;
  for (let left = mixed.length; left > 1; left--) {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    const other = Math.floor((state / 2 ** 32) * left);
    [mixed[left - 1], mixed[other]] = [mixed[other]!, mixed[left - 1]!];
  }
  return mixed;
}

/** Sample works, their pictures and what people have uploaded. */
export const createImages: CreateArea = ({ store }) => ({
  routes: [
    openGet('/api/images', ({ query }) => {
      const limit = Math.min(Math.max(Number(query.get('limit')) || 21, 1), 60);
      const works = shuffled(sampleWorks, Number(query.get('seed')) || 0);
      return { items: works.slice(0, limit).map(listed) };
    }),

    openGet('/images/storage/:id/:size', async ({ params }) =>
      picture(await sampleBytes(params.id ?? '', params.size ?? ''), 'image/webp'),
    ),

    openGet('/images/files/:name', ({ params }) => {
      const name = params.name ?? '';
      const type = types[name.split('.').pop() ?? ''];
      const file = type && store.findFile(name);
      if (!file) throw notFound('图片不存在。');
      return picture(file, type);
    }),
  ],
});
