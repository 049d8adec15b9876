import type { ComponentChildren } from 'preact';
import css from './kit.module.css';

export const longText =
  '这是一段很长的文字，用来看它在窄屏和放大字号时怎样换行：Supercalifragilisticexpialidocious_without_any_space_at_all_1234567890，以及后面的中文。';

/** The states of one view, below each other. */
export function States({ children }: { children: ComponentChildren }) {
  return <div class={css.states}>{children}</div>;
}

export function nothing(): void {}
