import type { AppDependencies } from '../platform/dependencies.ts';
import { showConfirmDialog } from '../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../ui/layers/messages.tsx';

/**
 * Loads the newer build that the host has. False when there is none: then the app must become newer in another
 * way. Nothing when the host doesn't answer. What loading would cut off is asked about first. Once the screen that
 * asks has closed, the user does something else, and nothing goes on over that.
 */
export async function takeNewBuild(
  { unfinishedWork, updateService }: Pick<AppDependencies, 'unfinishedWork' | 'updateService'>,
  closed: AbortSignal,
): Promise<boolean | undefined> {
  const hasNewBuild = await updateService.hasNewBuild();
  if (closed.aborted) return true;
  if (!hasNewBuild) return hasNewBuild;
  const { losses } = unfinishedWork;
  if (losses.length > 0 && !(await confirmLosses(losses))) return true;
  if (await unfinishedWork.leaveUnasked(() => updateService.loadNewBuild())) return true;
  showSnackMessage('网络连接失败，请检查网络后重试。');
  return true;
}

const confirmLosses = (losses: readonly string[]) =>
  showConfirmDialog({
    title: '还有没做完的事',
    message: losses.join('\n'),
    confirmLabel: '现在更新',
    cancelLabel: '先不更新',
    confirmTestId: 'update-break-off',
  });
