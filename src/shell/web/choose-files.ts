/*
 * Turns what a page's file input accepts into a call of the app's file picker. Unless only videos
 * are wanted or the page demands the camera, the user is first asked for the source.
 */
import type { AppDependencies } from '../../platform/dependencies.ts';
import type { FileChooserRequest } from '../../platform/web-view.ts';
import { showImageSourceSheet } from '../../ui/layers/image-source-sheet.tsx';

const imageEntry = /^(image\/.*|\.(jpe?g|png|webp|bmp|gif|heic|heif))$/;
const videoEntry = /^(video\/.*|\.(mp4|mov|m4v|avi|webm|mkv))$/;

/** Lets the user choose what a page's file input asks for: from the gallery, or with the camera. */
export async function chooseFilesForPage(
  { pickFiles }: Pick<AppDependencies, 'pickFiles'>,
  { acceptTypes, multiple, capture }: FileChooserRequest,
): Promise<readonly File[]> {
  const entries = acceptTypes.map((entry) => entry.trim().toLowerCase()).filter((entry) => entry !== '');
  // `every` is true for an empty list, so without the length test an input that takes anything
  // would offer videos alone.
  const isOnly = (kind: RegExp) => entries.length > 0 && entries.every((entry) => kind.test(entry));
  if (isOnly(videoEntry)) return pickFiles({ accept: 'video/*', capture });
  const isFromCamera = capture || (await showImageSourceSheet());
  // Undefined means that the question was put away; false means the gallery.
  if (isFromCamera === undefined) return [];
  if (isFromCamera) return pickFiles({ accept: 'image/*', capture: true });
  if (isOnly(imageEntry)) return pickFiles({ accept: 'image/*', multiple });
  const others = entries.filter((entry) => !imageEntry.test(entry) && !videoEntry.test(entry));
  return pickFiles({ accept: ['image/*', 'video/*', ...others].join(), multiple });
}
