import type { PictureSize } from './draw-part.ts';

/** Each segment of a JPEG begins with FF and its kind. Those from C0 to CF hold the picture's size, except three. */
const mark = 0xff;
const isFrame = (kind: number) => kind >= 0xc0 && kind <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(kind);

/** The `stored` size, with its sides swapped when the photo is rotated for showing. `shown` may be scaled down. */
export function uprightSize(stored: PictureSize, shown: PictureSize): PictureSize {
  const isTurned = stored.width > stored.height !== shown.width > shown.height;
  return isTurned ? { width: stored.height, height: stored.width } : stored;
}

/** The stored size, before the photo is rotated the way the camera was held; `undefined` for other files. */
export async function jpegSize(file: Blob): Promise<PictureSize | undefined> {
  const read = async (start: number, length: number) =>
    new DataView(await file.slice(start, start + length).arrayBuffer());
  if ((await read(0, 2)).getUint16(0) !== 0xffd8) return undefined;
  for (let start = 2; start + 9 <= file.size; ) {
    const piece = await read(start, 9);
    const kind = piece.getUint8(1);
    if (piece.getUint8(0) !== mark) return undefined;
    if (isFrame(kind)) return { width: piece.getUint16(7), height: piece.getUint16(5) };
    start += 2 + piece.getUint16(2);
  }
  return undefined;
}
