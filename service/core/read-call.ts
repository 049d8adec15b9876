import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { createWriteStream } from 'node:fs';
import { mkdir } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { join } from 'node:path';
import type { Readable } from 'node:stream';
import { finished, pipeline } from 'node:stream/promises';
import { Busboy } from '@fastify/busboy';
import { decodeJson, isJsonObject } from '../../src/values/json.ts';
import { badRequest, type Json, Refusal, type UploadedFile } from './area.ts';

export interface Body {
  readonly body: Json;
  readonly files: readonly UploadedFile[];
}

/** How many bytes a request may bring. */
export interface BodyLimits {
  /** For everything but files, as it is kept in memory. */
  readonly text: number;
  /** For files, which are written to the disk. Bytes beyond this are not written, only counted. */
  readonly files: number;
}

/** Even an empty file takes some memory, and a place in the folder. */
export const mostFiles = 1000;
export const tooManyFiles = () =>
  new Refusal(413, 'too_many_files', `一次最多上传 ${mostFiles} 个文件，请分几次上传。`);

const usualLimits: BodyLimits = { text: 10 * 1024 * 1024, files: Infinity };
const tooLarge = (most: number) =>
  new Refusal(413, 'body_too_large', `请求内容太大，不能超过 ${most / 1024 / 1024} MB。`);

/** How many bytes of a request's files may still be written. */
interface Room {
  left: number;
}

/**
 * Reads a request's body: a JSON object, a form, or a form with files. Files of any size are written into
 * `folder` as they arrive; it is made when there are some.
 */
export async function readBody(
  request: IncomingMessage,
  folder: string,
  limits: BodyLimits = usualLimits,
): Promise<Body> {
  const {
    'content-type': type = '',
    'content-length': length,
    'transfer-encoding': coding,
  } = request.headers;
  if (!Number(length) && coding === undefined) return { body: {}, files: [] };
  try {
    if (type.startsWith('application/json'))
      return { body: readJson(await readAll(request, limits.text)), files: [] };
    if (type.startsWith('application/x-www-form-urlencoded')) {
      const fields = new URLSearchParams((await readAll(request, limits.text)).toString());
      return { body: Object.fromEntries(fields), files: [] };
    }
    if (type.startsWith('multipart/form-data')) return await readForm(request, type, folder, limits);
    const file = await saveFile(request, join(folder, '0'), { left: limits.files });
    return { body: {}, files: file.size > 0 ? [{ field: '', name: '', type, ...file }] : [] };
  } catch (error) {
    const isCutOff = request.destroyed && !request.complete;
    throw isCutOff ? badRequest('请求没有传完，请重试。') : error;
  }
}

/** Reads and drops the rest of a body. Otherwise neither the reply nor the next request may get through. */
const dropRest = (body: Readable): void => {
  // `resume` has no effect until the iterator has let go of the stream, in the next tick.
  process.nextTick(() => body.resume());
};

/** Counts the bytes as they arrive: a body that is sent in chunks has no `content-length`. */
async function readAll(request: IncomingMessage, most: number): Promise<Buffer> {
  const chunks: Buffer[] = [];
  let size = 0;
  try {
    for await (const chunk of request.iterator({ destroyOnReturn: false })) {
      size += chunk.length;
      if (size > most) throw tooLarge(most);
      chunks.push(chunk);
    }
  } finally {
    dropRest(request);
  }
  return Buffer.concat(chunks);
}

/** JSON that is nested deeper could be read, but not be written again with the rest of the data. */
const mostLevels = 100;
const isWithin = (levels: number, value: unknown): boolean =>
  typeof value !== 'object' ||
  value === null ||
  (levels > 0 && Object.values(value).every((one) => isWithin(levels - 1, one)));

function readJson(bytes: Buffer): Json {
  if (bytes.length === 0) return {};
  const value = decodeJson(bytes);
  if (!isJsonObject(value) || !isWithin(mostLevels, value)) throw badRequest('请求格式不正确。');
  return value;
}

/** For errors that are reported elsewhere too. */
const ignore = () => {};

async function readForm(
  request: IncomingMessage,
  type: string,
  folder: string,
  limits: BodyLimits,
): Promise<Body> {
  const room = { left: limits.files };
  const body: Json = {};
  const contents: Readable[] = [];
  const saving: Promise<UploadedFile>[] = [];
  let size = 0;
  try {
    const form = new Busboy({
      headers: { 'content-type': type },
      limits: { fieldSize: limits.text, files: mostFiles },
    });
    form.on('error', ignore);
    form.on('filesLimit', () => form.emit('error', tooManyFiles()));
    form.on('field', (name, value, _isNameCut, isCut) => {
      size += Buffer.byteLength(name) + Buffer.byteLength(value);
      if (isCut || size > limits.text) form.emit('error', tooLarge(limits.text));
      else body[name] = value;
    });
    form.on('file', (field, content, name, _coding, type) => {
      content.on('error', ignore);
      contents.push(content);
      // Browsers escape only quotation marks and line breaks in the name of a file.
      const head = { field, name: name.replace(/%(22|0D|0A)/g, decodeURIComponent), type };
      const saved = saveFile(content, join(folder, String(saving.length)), room).then((file) => ({
        ...head,
        ...file,
      }));
      saved.catch(ignore);
      saving.push(saved);
    });
    request.pipe(form);
    await Promise.all([once(form, 'finish'), finished(request)]);
  } catch (error) {
    // Reads and drops the rest of the body, as the reply may not reach the sender before.
    request.unpipe();
    request.resume();
    for (const content of contents) content.destroy();
    await Promise.allSettled(saving);
    throw error instanceof Refusal ? error : badRequest('请求格式不正确。');
  }
  return { body, files: await Promise.all(saving) };
}

/** Writes a file as it arrives. After a failure the rest is still read, or the form would never end. */
async function saveFile(content: Readable, path: string, room: Room) {
  const hash = createHash('sha256');
  let size = 0;
  const measured = async function* () {
    try {
      for await (const chunk of content.iterator({ destroyOnReturn: false })) {
        hash.update(chunk);
        size += chunk.length;
        room.left -= chunk.length;
        if (room.left >= 0) yield chunk;
      }
    } finally {
      dropRest(content);
    }
  };
  try {
    await mkdir(join(path, '..'), { recursive: true });
    await pipeline(measured, createWriteStream(path));
  } finally {
    content.resume();
  }
  return { path, size, hash: hash.digest('hex') };
}
