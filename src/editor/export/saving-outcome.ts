import type { SavingWords } from '../../images/picture-saving.tsx';

export interface SavingOutcome {
  readonly saved: number;
  /** Saved by earlier, incomplete attempts. */
  readonly savedBefore: number;
  /** Their numbers in the order of publishing, from 1. */
  readonly failed: readonly number[];
  /** Not saved because the user has stopped. */
  readonly left: number;
  readonly isDenied: boolean;
  /** The browser could not write the wanted format. */
  readonly isFallback: boolean;
  readonly words: SavingWords;
}

/** The message about the result of an export. */
export function describeSaving(outcome: SavingOutcome): string {
  const { saved, failed, left, isDenied, isFallback } = outcome;
  const { done, place } = outcome.words;
  const all = saved + outcome.savedBefore;
  if (isDenied) {
    const others = all > 0 ? `${done} ${all} 张，其余没有保存。` : '';
    return `${others}没有存储权限，无法保存。可以在系统设置里允许后再试。`;
  }
  const format = isFallback ? '（这个格式转不了，已改存 PNG）' : '';
  if (failed.length + left === 0) return `${done} ${saved} 张${format || place}`;
  if (all === 0 && left === 0) return '保存失败，请稍后重试。';
  const parts = [
    ...(all > 0 ? [`${done} ${all} 张${format}`] : []),
    ...(failed.length > 0 ? [`有 ${failed.length} 张保存失败（第 ${failed.join('、')} 张）`] : []),
    ...(left > 0 ? [`还有 ${left} 张没有保存`] : []),
  ];
  return `${parts.join('，')}。再点保存只补没保存的。`;
}
