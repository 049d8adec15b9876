import { lightenPicture } from '../../../images/pixels/lighten-picture.ts';
import type { UploadFile } from '../../../net/multipart-upload.ts';
import type { PickedImage } from '../../../platform/dependencies.ts';
import type { PickedBlockImages } from './pick-block-images.tsx';

/** More than any card shows. */
const sentLimit = 2560;
/** The service looks at these as they are: they may move, or let the card shine through. */
const keptAsTheyAre = new Set(['image/gif', 'image/png', 'image/svg+xml', 'image/webp']);

/** Tells one choice of pictures from another. */
export const signOf = ({ files, imageIds }: PickedBlockImages): string =>
  [...imageIds, ...files.map(({ name, blob }) => `${name} ${blob.size}`)].join();

/**
 * Pictures from the phone as they are sent. It takes seconds, so it belongs to the request and not to choosing them:
 * a form may close meanwhile.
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
