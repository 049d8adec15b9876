import type { PictureBytes } from './download-queue.ts';

// A picture in a card's block keeps its address when it is replaced, and so do those that the service draws of the
// card. Each is stored with its ETag, with which the service tells whether it has changed.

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
