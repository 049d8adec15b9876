import type { ComponentChildren } from 'preact';
import css from './responsive-tile-wrap.module.css';

/** Portrait tiles in as many equal columns as fit. */
export const ResponsiveTileWrap = ({ children }: { children: ComponentChildren }) => (
  <div class={css.wrap}>{children}</div>
);
