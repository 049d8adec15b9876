/*
 * Warns before an AI mark is taken off; `TagEditState.setAiArtwork` goes on only when the promise
 * gives true.
 */
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';

export const confirmAiLabelRemoval = (): Promise<boolean> =>
  showConfirmDialog({
    title: '该图片含有 AI 生成标识',
    message: '根据《人工智能生成合成内容标识办法》，AI 生成内容不得删除 AI 标识，去除标识可能违反法律法规。',
    confirmLabel: '去除标识',
    confirmTestId: 'ai-label-remove',
    cancelTestId: 'ai-label-cancel',
    testId: 'ai-label-warning',
  });
