import type { AppScope } from '../../app-scope.ts';
import type { PickedImage } from '../../platform/dependencies.ts';

/**
 * Pictures for an upload; `largest` is how many there is room for, if that is limited. Phones like to end the app
 * while their picker is open: it starts with the upload page then, where what is left is offered.
 */
export async function pickGalleryImages(
  { deps }: Pick<AppScope, 'deps'>,
  largest: number | undefined,
): Promise<readonly PickedImage[]> {
  deps.incomingLinks.keep('/upload');
  try {
    return await deps.pickImages({ fromCamera: false, multiple: largest !== 1 });
  } finally {
    deps.incomingLinks.keep('');
  }
}
