const ascii = (bytes: Uint8Array, start: number, length: number) =>
  String.fromCharCode(...bytes.subarray(start, start + length));

const heifBrands = /^(heic|heix|hevc|hevx|heim|heis|mif1|msf1)$/;

/** The right file extension for a picture, by its first twelve bytes; `undefined` for other files. */
export function pictureSuffix(head: Uint8Array): string | undefined {
  if (head[0] === 0xff && head[1] === 0xd8 && head[2] === 0xff) return 'jpg';
  if (ascii(head, 0, 8) === '\x89PNG\r\n\x1a\n') return 'png';
  if (ascii(head, 0, 4) === 'RIFF' && ascii(head, 8, 4) === 'WEBP') return 'webp';
  if (['II*\0', 'MM\0*', 'II+\0', 'MM\0+'].includes(ascii(head, 0, 4))) return 'tiff';
  if (ascii(head, 0, 3) === 'GIF') return 'gif';
  if (ascii(head, 0, 2) === 'BM') return 'bmp';
  if (ascii(head, 4, 4) !== 'ftyp') return undefined;
  const brand = ascii(head, 8, 4);
  if (heifBrands.test(brand)) return 'heic';
  return brand === 'avif' ? 'avif' : undefined;
}

/** The same from the file. Fails when it can't be read, as one that the phone has changed since it was picked. */
export const readPictureSuffix = async (file: Blob): Promise<string | undefined> =>
  pictureSuffix(new Uint8Array(await file.slice(0, 12).arrayBuffer()));
