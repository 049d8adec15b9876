import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { badRequest, type StoredFile } from './area.ts';
import type { Store } from './store.ts';

export const mostPictureBytes = 30 * 1024 * 1024;
const endings: Readonly<Record<string, string>> = { jpeg: 'jpg', png: 'png', webp: 'webp', gif: 'gif' };

const shownTypes: Readonly<Record<string, string>> = {
  jpg: 'image/jpeg',
  png: 'image/png',
  webp: 'image/webp',
  gif: 'image/gif',
};

/** The type of a stored picture; nothing for one that not every browser shows. */
export const shownTypeOf = (name: string): string | undefined => shownTypes[name.split('.').pop() ?? ''];

/** What kind of picture a file is; refuses what no phone could show. */
export async function typeOfPicture({ path, size }: StoredFile): Promise<{ type: string; ending: string }> {
  if (size > mostPictureBytes) throw badRequest('图片太大了，请选 30 MB 以内的图片。');
  const format = await sharp(await readFile(path))
    .metadata()
    .then(
      (read) => read.format,
      () => '',
    );
  const ending = endings[format];
  if (!ending) throw badRequest('只支持 JPG、PNG、WebP 和 GIF 图片。');
  return { type: `image/${format}`, ending };
}

/** A picture that others will see: drawn anew it no longer says where it was taken. */
export async function withoutTraces(file: StoredFile): Promise<{ bytes: Uint8Array; ending: string }> {
  const { ending } = await typeOfPicture(file);
  if (ending === 'gif') return { bytes: await readFile(file.path), ending };
  const bytes = await sharp(file.path)
    .autoOrient()
    .jpeg({ quality: 92, force: false })
    .webp({ quality: 92, force: false })
    .toBuffer()
    .catch(() => {
      throw badRequest('这张图片不完整或已损坏，请重新选择。');
    });
  return { bytes, ending };
}

/** Where files lie that everybody may see. */
const openFolder = '/images/files/';

/** Where everybody sees a stored file; no other file ever has this address. */
export const openAddress = (name: string): string => `${openFolder}${name}`;

/** Removes what was published there; other addresses are left alone. */
export function withdrawFile(store: Store, address: string): void {
  if (address.startsWith(openFolder)) store.removeFile(address.slice(openFolder.length));
}
