/*
 * Offers the way to the phone's settings once the camera has been refused. `offerCameraSettings`
 * shows the sheet, waits for the answer that either button gives through `onClose`, and opens the
 * settings only on a yes. Declining and failing to open them both give `false`, but only the
 * failure shows a message.
 */
import type { AppDependencies } from '../platform/dependencies.ts';
import { FilledButton, TextButton } from '../ui/inputs/buttons.tsx';
import { useLayerTitleId } from '../ui/layers/layers.tsx';
import { showSnackMessage } from '../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../ui/layers/sheets.tsx';
import css from './camera-settings-sheet.module.css';

/** For who has refused the camera: the phone doesn't ask twice. True when its settings have opened. */
export async function offerCameraSettings(deps: Pick<AppDependencies, 'openAppSettings'>): Promise<boolean> {
  const isWanted = await showStyledBottomSheet<boolean>((close) => <CameraSettingsSheet onClose={close} />, {
    testId: 'permission-settings-sheet',
  });
  if (!isWanted) return false;
  // A rejected call counts as not opened, so the caller gets `false` instead of an error and the
  // user still learns the way by hand.
  const isOpen = await deps.openAppSettings().catch(() => false);
  if (!isOpen) showSnackMessage('没能打开系统设置，请在手机“设置 → 应用 → Tavlo → 权限”里打开。');
  return isOpen;
}

function CameraSettingsSheet({ onClose }: { onClose: (isWanted: boolean) => void }) {
  return (
    <div class={css.sheet}>
      <h2 class={css.title} id={useLayerTitleId()}>
        需要相机权限
      </h2>
      <p class={css.text}>
        拍照需要使用相机。你之前没有允许，可以去系统设置里为 Tavlo 打开相机权限；也可以从相册选择图片。
      </p>
      <FilledButton label="去设置开启" testId="permission-open-settings" onTap={() => onClose(true)} />
      <div class={css.later}>
        <TextButton label="暂不" testId="permission-later" onTap={() => onClose(false)} />
      </div>
    </div>
  );
}
