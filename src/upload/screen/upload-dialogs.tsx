import { TextButton } from '../../ui/inputs/buttons.tsx';
import { DialogFrame, showConfirmDialog, showDialog, showTwoWayDialog } from '../../ui/layers/dialogs.tsx';
import type { UploadItemFields } from '../queue/upload-item.ts';

interface Notice {
  readonly title: string;
  readonly text: string;
  readonly testId: string;
}

async function showNotice({ title, text, testId }: Notice): Promise<void> {
  await showDialog(
    (close) => (
      <DialogFrame
        title={title}
        actions={<TextButton label="知道了" testId={`${testId}-ok`} onTap={() => close()} />}
      >
        {text}
      </DialogFrame>
    ),
    { testId },
  );
}

export const showMissingTagsDialog = (missing: readonly string[]): Promise<void> =>
  showNotice({
    title: '还有必选 Tag 未完成',
    text: `${missing.join('、')}尚未选择。`,
    testId: 'upload-validation',
  });

/** Asked when the draft is gone, which the service doesn't explain: the picture may already be published. */
export const confirmSecondWork = (): Promise<boolean> =>
  showConfirmDialog({
    message: '这张图可能已在其他设备上发布或移出，仍要重新上传吗？',
    confirmLabel: '重新上传',
    confirmTestId: 'upload-again',
  });

/** True: publish without the untouched files. False: become a member. `undefined`: neither. */
export const askAboutOriginals = (message: string): Promise<boolean | undefined> =>
  showTwoWayDialog({
    message,
    cancelLabel: '开通会员',
    cancelTestId: 'upload-originals-vip',
    confirmLabel: '不带无损原图上传',
    confirmTestId: 'upload-without-originals',
  });

/** Blames the network only when the service hasn't replied. */
export const showStagingFailure = ({ errorCode, errorMessage }: UploadItemFields): Promise<void> =>
  showNotice({
    title: '图片暂存失败',
    text:
      errorCode === 'network' || !errorMessage
        ? '图片暂存失败，未加入上传队列。请检查网络后重试。'
        : errorMessage,
    testId: 'upload-stage-failed',
  });
