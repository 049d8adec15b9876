import type { AppScope } from '../../app-scope.ts';
import type { AppDependencies, PickedImage } from '../../platform/dependencies.ts';
import type { GalleryPermission } from '../../platform/photo-library.ts';
import { showSnackMessage, withPermissionBanner } from '../../ui/layers/messages.tsx';
import { showGalleryPicker } from '../gallery/gallery-picker-page.tsx';

/**
 * Phones may close the app while their picker is open. The next start then opens the upload page, where the
 * unfinished uploads are offered.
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

const askedKey = 'perm_asked_gallery_v1';

/** Asks for permission once. If the user refuses, the system's picker is used from then on. */
async function askForGallery({ photoLibrary, secureStorage }: AppDependencies): Promise<GalleryPermission> {
  const permission = await photoLibrary.permission();
  if (permission !== 'denied' || (await secureStorage.read(askedKey)) === '1') return permission;
  const answer = await withPermissionBanner('相册权限使用说明', '读取相册用于选择要上传的图片。', () =>
    photoLibrary.choose(),
  );
  await secureStorage.write(askedKey, '1');
  if (answer === 'denied') showSnackMessage('没有相册权限，已改用系统选图器。之后可以在系统设置里打开。');
  return answer;
}

/** Lets the user pick photos, at most `largest`. `undefined`: no picker could open without another tap. */
export async function pickGalleryImages(
  { deps }: Pick<AppScope, 'deps'>,
  largest: number | undefined,
): Promise<readonly PickedImage[] | undefined> {
  const permission = await askForGallery(deps);
  if (permission === 'full' || permission === 'limited')
    return showGalleryPicker(deps.photoLibrary, { largest, isLimited: permission === 'limited' });
  if (!deps.canOpenPicker()) return undefined;
  return whilePicking(deps, () => deps.pickImages({ fromCamera: false, multiple: largest !== 1 }));
}
