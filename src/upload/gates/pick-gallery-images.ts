import type { AppScope } from '../../app-scope.ts';
import type { PickedImage } from '../../platform/dependencies.ts';

/** Pictures for an upload; `largest` is how many there is room for, if that is limited. */
export function pickGalleryImages(
  { deps }: Pick<AppScope, 'deps'>,
  largest: number | undefined,
): Promise<readonly PickedImage[]> {
  return deps.pickImages({ fromCamera: false, multiple: largest !== 1 });
}
