import { createHash } from 'node:crypto';
import { type Call, RawReply } from './area.ts';

/**
 * A file that a client may hold: asked for again it is sent only when it has changed, and films are sent in the
 * pieces that a player wants.
 */
export function fileReply({ headers }: Call, bytes: Uint8Array, type: string): RawReply {
  const tag = `"${createHash('sha256').update(bytes).digest('base64url').slice(0, 22)}"`;
  const head = { 'content-type': type, etag: tag, 'cache-control': 'no-cache', 'accept-ranges': 'bytes' };
  if (headers['if-none-match'] === tag) return new RawReply(304, head);
  const range = /^bytes=(\d*)-(\d*)$/.exec(headers.range ?? '');
  if (!range || (!range[1] && !range[2])) return new RawReply(200, head, bytes);
  const size = bytes.length;
  const [, from = '', to = ''] = range;
  // Without a start the last bytes are meant.
  const start = from ? Number(from) : Math.max(0, size - Number(to));
  const end = Math.min(from && to ? Number(to) : size - 1, size - 1);
  if (start > end) return new RawReply(416, { ...head, 'content-range': `bytes */${size}` });
  const piece = { ...head, 'content-range': `bytes ${start}-${end}/${size}` };
  return new RawReply(206, piece, bytes.subarray(start, end + 1));
}
