import type { IncomingMessage } from 'node:http';
import { buffer } from 'node:stream/consumers';
import { decodeJson, isJsonObject } from '../../src/net/json.ts';
import { badRequest, type Json, type UploadedFile } from './area.ts';

/** Reads a request's body: a JSON object, a form, or a multipart form with files. */
export async function readBody(request: IncomingMessage): Promise<{ body: Json; files: UploadedFile[] }> {
  const bytes = await buffer(request).catch(() => {
    throw badRequest('请求没有传完，请重试。');
  });
  if (bytes.length === 0) return { body: {}, files: [] };
  const type = request.headers['content-type'] ?? '';
  if (type.startsWith('application/json')) return { body: readJson(bytes), files: [] };
  if (type.startsWith('multipart/form-data') || type.startsWith('application/x-www-form-urlencoded')) {
    return readForm(bytes, type);
  }
  return { body: {}, files: [{ field: '', name: '', type, bytes }] };
}

function readJson(bytes: Buffer): Json {
  const value = decodeJson(bytes);
  if (!isJsonObject(value)) throw badRequest('请求格式不正确。');
  return value;
}

async function readForm(bytes: Buffer, type: string): Promise<{ body: Json; files: UploadedFile[] }> {
  const body: Json = {};
  const files: UploadedFile[] = [];
  const form = await new Response(new Uint8Array(bytes), { headers: { 'content-type': type } })
    .formData()
    .catch(() => {
      throw badRequest('请求格式不正确。');
    });
  for (const [field, value] of form) {
    if (typeof value === 'string') body[field] = value;
    else {
      const content = new Uint8Array(await value.arrayBuffer());
      files.push({ field, name: value.name, type: value.type, bytes: content });
    }
  }
  return { body, files };
}
