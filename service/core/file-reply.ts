import { createHash } from 'node:crypto';
import { basename } from 'node:path';
import { type Call, RawReply, type StoredFile } from './area.ts';

/**
 * A text that changes only with the content. A stored file never changes: its name will do, but not as it stands,
 * as whoever knows it can open the file.
 */
const markOf = (content: Uint8Array | StoredFile): string =>
  createHash('sha256')
    .update('path' in content ? basename(content.path) : content)
    .digest('base64url')
    .slice(0, 22);

/**
 * A file that clients may cache: it is sent again only when it has changed. Players can ask for parts of a
 * film.
 */
export function fileReply({ headers }: Call, content: Uint8Array | StoredFile, type: string): RawReply {
  const tag = `"${markOf(content)}"`;
  const head = { 'content-type': type, etag: tag, 'cache-control': 'no-cache', 'accept-ranges': 'bytes' };
  if (headers['if-none-match'] === tag) return new RawReply(304, head);
  const range = /^bytes=(\d*)-(\d*)$/.exec(headers.range ?? '');
  if (!range || (!range[1] && !range[2])) return new RawReply(200, head, content);
  const size = 'path' in content ? content.size : content.length;
  const [, from = '', to = ''] = range;
  // "bytes=-500" asks for the last 500 bytes.
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = Math.min(from && to ? Number(to) : size - 1, size - 1);
  if (start > end) return new RawReply(416, { ...head, 'content-range': `bytes */${size}` });
  const piece =
    'path' in content
      ? { path: content.path, size: end + 1 - start, piece: { start, end } }
      : content.subarray(start, end + 1);
  return new RawReply(206, { ...head, 'content-range': `bytes ${start}-${end}/${size}` }, piece);
}
