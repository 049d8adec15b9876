import type { AppDependencies } from '../platform/dependencies.ts';
import { showConfirmDialog } from '../ui/layers/dialogs.tsx';
import { showSnackMessage } from '../ui/layers/messages.tsx';

/**
 * Loads the newer build that the host has. First asks about unfinished work, which this would cut off. False
 * when there is none: only a newer package can update the app then. `undefined` when the host doesn't answer;
 * true when nothing is left to do, also because the user declined or the screen that asked has closed.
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
