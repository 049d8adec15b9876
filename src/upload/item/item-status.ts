/*
 * Puts a picture's stage, progress and flags into one status line. The stuck notice is tested
 * first and so replaces the percentage.
 */
import type { UploadItemFields } from '../queue/upload-item.ts';

export const stuckText = '上传暂时没有进展，网络恢复后会自动继续。';

/** The picture's current step in words; empty while it waits for the user. `progress` goes from 0 to 1. */
export function itemStatusText(item: UploadItemFields, progress: number, isStuck: boolean): string {
  // A stuck queue leaves the other stages alone: a failed picture still shows its own error.
  if (isStuck && (item.stage === 'staging' || item.stage === 'uploading')) return stuckText;
  // Rounded to a whole number: 0.456 becomes 46%.
  const percent = `${Math.round(progress * 100)}%`;
  switch (item.stage) {
    case 'staging':
      if (item.usingBackupRoute) return `改用备用线路上传 ${percent}`;
      return `${item.submitRequested ? '正在准备图片…' : '正在暂存…'} ${percent}`;
    case 'uploading':
      return `${item.usingBackupRoute ? '改用备用线路上传' : '上传中…'} ${percent}`;
    case 'processing':
      return '正在处理…';
    case 'done':
      return item.reviewMessage || '已上传';
    case 'failed':
      return item.errorMessage || '上传失败';
    case 'ready':
      return '';
  }
}
