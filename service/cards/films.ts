import { notFound, openGet, type Route } from '../core/area.ts';
import { fileReply } from '../core/file-reply.ts';
import type { Store } from '../core/store.ts';

const samples = import.meta.glob<string>('./films/*.webm', { query: '?inline', import: 'default' });

const folder = '/media/films/';
/** The address of a stored film. */
export const filmAddress = (name: string): string => `${folder}${name}`;
/** The name that a film is stored under; empty for any other address. */
export const filmOf = (address: string): string =>
  address.startsWith(folder) ? address.slice(folder.length) : '';
/** A few seconds of drawn waves. */
export const sampleFilm = filmAddress('waves.webm');

const types: Readonly<Record<string, string>> = { webm: 'video/webm', mp4: 'video/mp4' };

export const filmRoutes = (store: Store): Route[] => [
  openGet(`${folder}:name`, async (call) => {
    const { name = '' } = call.params;
    const type = types[name.split('.').pop() ?? ''];
    const sample = await samples[`./films/${name}`]?.();
    const content = sample
      ? Buffer.from(sample.slice(sample.indexOf(',') + 1), 'base64')
      : store.findFile(name);
    if (!type || !content) throw notFound('视频不存在。');
    return fileReply(call, content, type);
  }),
];
