/*
 * Serves the bundled films by name, loading each one only when a request asks for it.
 */
import { notFound, openGet, type Route } from '../core/area.ts';
import { fileReply } from '../core/file-reply.ts';

const films = import.meta.glob<string>('./films/*.webm', { query: '?inline', import: 'default' });

const folder = '/media/films/';
/** A few seconds of drawn waves. */
export const sampleFilm = `${folder}waves.webm`;

export const filmRoutes: readonly Route[] = [
  openGet(`${folder}:name`, async (call) => {
    // Only files matched at build time are keys; another name gives `undefined`, hence the
    // not-found reply.
    const dataUrl = await films[`./films/${call.params.name}`]?.();
    if (dataUrl === undefined) throw notFound('视频不存在。');
    // The base64 data follows the data URL's first comma.
    const bytes = Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64');
    return fileReply(call, bytes, 'video/webm');
  }),
];
