import type { AppScope } from '../../app-scope.ts';
import type { AppDependencies, PickedImage } from '../../platform/dependencies.ts';

/**
 * Phones like to end the app while their picker is open: it starts with the upload page then, where what is left is
 * offered.
 */
export async function whilePicking<Result>(
  { incomingLinks }: Pick<AppDependencies, 'incomingLinks'>,
  pick: () => Promise<Result>,
): Promise<Result> {
  incomingLinks.keep('/upload');
  try {
    return await pick();
  } finally {
    incomingLinks.keep('');
  }
}

/** Pictures for an upload; `largest` is how many there is room for, if that is limited. */
export const pickGalleryImages = (
  { deps }: Pick<AppScope, 'deps'>,
  largest: number | undefined,
): Promise<readonly PickedImage[]> =>
  whilePicking(deps, () => deps.pickImages({ fromCamera: false, multiple: largest !== 1 }));
