import css from './hidden-picture.module.css';

/** Replaces a picture that was taken down, or that its owner has made private. */
export const HiddenPicture = () => (
  <span class={css.hidden}>
    <span class={css.note}>
      这张图
      <wbr />
      不可见
    </span>
  </span>
);
