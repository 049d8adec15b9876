import type { IncomingMessage } from 'node:http';
import { badRequest, type Json, type UploadedFile } from './area.ts';

const isObject = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

/** Reads a request's body: a JSON object, a form, or a multipart form with files. */
export async function readBody(request: IncomingMessage): Promise<{ body: Json; files: UploadedFile[] }> {
  const chunks: Buffer[] = [];
  for await (const chunk of request) chunks.push(chunk);
  const bytes = Buffer.concat(chunks);
  if (bytes.length === 0) return { body: {}, files: [] };
  const type = request.headers['content-type'] ?? '';
  if (type.startsWith('application/json')) return { body: readJson(bytes.toString('utf8')), files: [] };
  if (type.startsWith('multipart/form-data') || type.startsWith('application/x-www-form-urlencoded')) {
    return readForm(bytes, type);
  }
  return { body: {}, files: [{ field: '', name: '', type, bytes }] };
}

function readJson(text: string): Json {
  try {
    const value: unknown = JSON.parse(text);
    if (isObject(value)) return value;
  } catch {
    // refused below
  }
  throw badRequest('请求格式不正确。');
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
