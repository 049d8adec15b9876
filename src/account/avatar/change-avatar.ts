import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { showImageSourceSheet } from '../../ui/layers/image-source-sheet.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { handleSettingsApiError, SettingsApi } from '../settings/settings-api.ts';
import { showAvatarCropSheet } from './avatar-crop-sheet.tsx';

type AvatarApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery' | 'refreshAccount'>;

/** From the choice of a photo to the new avatar; true when it was replaced. `closed`: the asker has gone. */
export async function changeAvatar(app: AvatarApp, closed: AbortSignal): Promise<boolean> {
  const fromCamera = await showImageSourceSheet();
  if (fromCamera === undefined) return false;
  try {
    while (!closed.aborted) {
      const [picked] = await app.deps.pickImages({ fromCamera, multiple: false });
      if (!picked || closed.aborted) return false;
      const crop = await showAvatarCropSheet(picked.blob);
      if (!crop || closed.aborted) return false;
      if (crop.action === 'repick') continue;
      const { avatar } = crop;
      const api = new SettingsApi(app.api);
      const isInReview = await api.uploadAvatar(avatar ?? picked.blob, avatar ? 'avatar.png' : picked.name);
      await app.refreshAccount(true);
      if (closed.aborted) return true;
      showSnackMessage(isInReview ? '头像已提交，审核通过后别人才能看到' : '头像已更换');
      return true;
    }
  } catch (error) {
    // The picture may have arrived all the same.
    if (error instanceof ApiError && error.isOutage) void app.refreshAccount(true);
    const isOver = error instanceof ApiError && (await handleSettingsApiError(app, error));
    if (isOver || closed.aborted) return false;
    showSnackMessage(error instanceof ApiError ? error.message : '这张图读取失败，请换一张。');
  }
  return false;
}
