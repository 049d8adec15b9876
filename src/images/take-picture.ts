import type { AppDependencies, PickedImage } from '../platform/dependencies.ts';
import { markPermissionAsked, wasPermissionAsked } from '../state/permission-asked.ts';
import { showSnackMessage, withPermissionBanner } from '../ui/layers/messages.tsx';
import { offerCameraSettings } from './camera-settings-sheet.tsx';

type CameraDeps = Pick<
  AppDependencies,
  'pickImages' | 'queryPermission' | 'openAppSettings' | 'secureStorage'
>;

const bannerTitle = '相机权限使用说明';
const bannerText = '用于拍照后上传作品、头像或灯位图。拍摄的照片只在你确认后才会上传。';

/**
 * Pictures from the gallery or the camera. The first time that the phone has to be asked for the camera, the app
 * says what for; who has refused it is shown the way to the settings. `closed`: the asker has gone.
 */
export async function pickImagesWithCameraPermission(
  { deps }: { readonly deps: CameraDeps },
  fromCamera: boolean,
  multiple: boolean,
  closed?: AbortSignal,
): Promise<PickedImage[]> {
  const pick = () => deps.pickImages({ fromCamera, multiple });
  const isRefused = async () => (await deps.queryPermission('camera')) === 'denied';
  // Where the phone can't tell, or has yet to ask, it does so by itself.
  if (!fromCamera || !(await isRefused())) return pick();
  const wasAsked = await wasPermissionAsked(deps.secureStorage, 'camera');
  if (closed?.aborted) return [];
  if (wasAsked) {
    await offerCameraSettings(deps);
    return [];
  }
  const images = await withPermissionBanner(bannerTitle, bannerText, pick);
  // A picture shows that the camera works, whatever the phone says of it.
  if (images.length > 0 || !(await isRefused())) return images;
  await markPermissionAsked(deps.secureStorage, 'camera').catch(() => {});
  if (!closed?.aborted) showSnackMessage('没有相机权限，无法拍照。之后可以在系统设置里打开。');
  return images;
}
