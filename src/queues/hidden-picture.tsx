import css from './hidden-picture.module.css';

/** In the place of a picture that was taken down, or that its owner keeps to himself by now. */
export const HiddenPicture = () => (
  <span class={css.hidden}>
    <span class={css.note}>
      这张图
      <wbr />
      不可见
    </span>
  </span>
);
