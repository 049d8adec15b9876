/*
 * Leads from the choice of camera or gallery through picking and cropping to the upload. The crop
 * sheet does the sending through the object from uploadOf, so a failed try can be repeated there
 * with the same picture. Once the sheet reports success, the account is refreshed and a message is
 * shown, unless the page has closed.
 */
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { showImageSourceSheet } from '../../ui/layers/image-source-sheet.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { handleSettingsApiError, SettingsApi } from '../settings/settings-api.ts';
import { showAvatarCropSheet } from './avatar-crop-sheet.tsx';
import type { AvatarUpload } from './avatar-crop-state.ts';

type AvatarApp = Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery' | 'refreshAccount'>;

/**
 * Lets the user pick, crop and upload a photo; true when the avatar was replaced. `closed` aborts when the
 * page that called this closes.
 */
export async function changeAvatar(app: AvatarApp, closed: AbortSignal): Promise<boolean> {
  const fromCamera = await showImageSourceSheet();
  if (fromCamera === undefined) return false;
  // Set by the upload that succeeds and read after the sheet has closed, to choose the message.
  let isInReview = false;
  const uploadOf = (picked: { readonly blob: Blob; readonly name: string }): AvatarUpload => ({
    async send(avatar, signal) {
      // Without a cropped avatar the picked file goes out as it is, under its own name.
      const name = avatar ? 'avatar.png' : picked.name;
      try {
        isInReview = await new SettingsApi(app.api).uploadAvatar(avatar ?? picked.blob, name, signal);
      } catch (error) {
        // The picture may have arrived all the same.
        if (signal.aborted || (error instanceof ApiError && error.fate === 'unknown'))
          void app.refreshAccount(true);
        if (!signal.aborted) throw error;
      }
    },
    recover: (error) => handleSettingsApiError(app, error),
  });
  try {
    while (!closed.aborted) {
      const [picked] = await app.deps.pickImages({ fromCamera, multiple: false });
      if (!picked || closed.aborted) return false;
      const result = await showAvatarCropSheet(picked.blob, uploadOf(picked));
      // Picks again from the same source, without asking for camera or gallery a second time.
      if (result === 'repick') continue;
      if (!result) return false;
      await app.refreshAccount(true);
      if (!closed.aborted) showSnackMessage(isInReview ? '头像已提交，审核通过后别人才能看到' : '头像已更换');
      return true;
    }
  } catch {
    if (!closed.aborted) showSnackMessage('这张图读取失败，请换一张。');
  }
  return false;
}
