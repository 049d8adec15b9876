import { lightenPicture } from '../../../images/pixels/lighten-picture.ts';
import type { UploadFile } from '../../../net/multipart-upload.ts';
import type { PickedImage } from '../../../platform/dependencies.ts';
import type { PickedBlockImages } from './pick-block-images.tsx';

/** In pixels, for a photo's longer side: more than any card shows. */
const sentLimit = 2560;
/** These types may be animated or transparent, which making them smaller would lose. */
const keptAsTheyAre = new Set(['image/gif', 'image/png', 'image/svg+xml', 'image/webp']);

/** Identifies a selection of pictures, to recognise a retry. */
export const selectionKey = ({ files, imageIds }: PickedBlockImages): string =>
  [...imageIds, ...files.map(({ name, blob }) => `${name} ${blob.size}`)].join();

/**
 * Makes photos smaller for the upload. This takes seconds, so it is done within the request: the form may
 * close meanwhile.
 */
export async function uploadFilesOf(
  pictures: readonly PickedImage[],
  fieldName: string,
): Promise<[UploadFile, ...UploadFile[]]> {
  const files: UploadFile[] = [];
  // One by one: a camera's picture takes a hundred megabytes while it is made smaller.
  for (const { blob, name } of pictures) {
    const content = keptAsTheyAre.has(blob.type)
      ? blob
      : await lightenPicture(blob, new AbortController().signal, sentLimit);
    files.push({ fieldName, fileName: name, content });
  }
  return files as [UploadFile, ...UploadFile[]];
}
