import type { AppDependencies } from '../platform/dependencies.ts';
import { showConfirmDialog } from '../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../ui/layers/messages.tsx';

/**
 * Loads the newer build that the host has. False when there is none: then the app must become newer in another
 * way. What loading would cut off is asked about first.
 */
export async function takeNewBuild({
  unfinishedWork,
  updateService,
}: Pick<AppDependencies, 'unfinishedWork' | 'updateService'>): Promise<boolean> {
  if (!(await updateService.hasNewBuild())) return false;
  if (unfinishedWork.asksBeforeLeaving && !(await confirmBreakingOff())) return true;
  // The uploads may have ended while the user was asked.
  const isWorking = unfinishedWork.asksBeforeLeaving;
  // The browser would ask once more.
  unfinishedWork.askBeforeLeaving(false);
  if (await updateService.loadNewBuild()) return true;
  unfinishedWork.askBeforeLeaving(isWorking);
  showSnackMessage('网络连接失败，请检查网络后重试。');
  return true;
}

const confirmBreakingOff = () =>
  showConfirmDialog({
    title: '还有作品在上传',
    message: '现在更新会中断上传。更新后打开上传页，可以接着传没有完成的作品。',
    confirmLabel: '现在更新',
    cancelLabel: '先不更新',
    confirmTestId: 'update-break-off',
  });
