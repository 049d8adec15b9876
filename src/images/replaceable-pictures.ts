import type { PictureBytes } from './download-queue.ts';

// Pictures in the blocks of a card keep their address when another one takes their place, and so do those that
// the service draws of it. Each is stored with the tag by which the service knows whether it is still the same.

export interface TaggedPicture {
  readonly tag: string;
  readonly bytes: PictureBytes;
}

export const isReplaceable = ({ pathname }: URL): boolean =>
  /^\/(u\/[^/]+\/media|api\/app\/v1\/render)\//.test(pathname);

/** One file for both: a tag never stands beside the bytes of another picture. */
export const joinTag = ({ tag, bytes }: TaggedPicture): Blob => new Blob([tag, '\n', bytes]);

export function splitTag(file: Uint8Array<ArrayBuffer>): TaggedPicture | undefined {
  const end = file.indexOf(10);
  if (end < 0) return undefined;
  return { tag: new TextDecoder().decode(file.subarray(0, end)), bytes: file.slice(end + 1) };
}
