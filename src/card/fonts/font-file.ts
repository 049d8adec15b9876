/*
 * Gets one slice's font file by its SHA-256. A stored copy is hashed again before use, and a
 * download is returned and stored only when its length and hash match the catalogue.
 */
import type { AppScope } from '../../app-scope.ts';
import { fetchAppImageBytes } from '../../images/fetch-image.ts';
import type { CardFontSlice } from './font-catalogue.ts';

/**
 * The file of a slice, from this phone or from the service; nothing when neither has the very bytes that the
 * catalogue names.
 */
export async function fetchFontFile(
  { api, deps }: Pick<AppScope, 'api' | 'deps'>,
  { url, sha256, bytes: length }: CardFontSlice,
): Promise<Uint8Array<ArrayBuffer> | undefined> {
  // The hash becomes the file name below, so only 64 lower-case hex digits pass.
  if (!/^[0-9a-f]{64}$/.test(sha256)) return undefined;
  const folder = deps.cacheFolder('tavlo_card_fonts');
  const name = `${sha256}.woff`;
  const stored = await folder.read(name).catch(() => undefined);
  if (stored) {
    if ((await sha256OfBytes(stored)) === sha256) return stored;
    await folder.delete(name).catch(() => {});
  }
  const address = api.hosts.parseHttpsUrlForHosts(url, []);
  if (!address) return undefined;
  const bytes = await fetchAppImageBytes(api, address);
  if (bytes.length !== length || (await sha256OfBytes(bytes)) !== sha256) return undefined;
  // Not awaited: the caller has the bytes at once, and a failed write only means another download
  // later.
  folder.write(name, bytes).catch(() => {});
  return bytes;
}

async function sha256OfBytes(bytes: Uint8Array<ArrayBuffer>): Promise<string> {
  const digest = new Uint8Array(await crypto.subtle.digest('SHA-256', bytes));
  // Without the padding a byte of 10 would give "a", not "0a", and no such digest would match.
  return Array.from(digest, (byte) => byte.toString(16).padStart(2, '0')).join('');
}
