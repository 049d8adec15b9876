import { asJsonMap, type JsonObject } from '../../../values/json.ts';
import type { StyleMode } from '../creator-api.ts';
import css from './style-share.module.css';

/** How many looks of a style are replaced by free ones for users without a membership. */
export function MemberStylesLine({ item, mode }: { item: JsonObject; mode: StyleMode }) {
  const styles = asJsonMap(item.member_items)[mode];
  if (!Array.isArray(styles) || styles.length === 0) return null;
  return <p class={css.note}>{`非会员套用时，${styles.length} 项会员样式会换成相近的免费样式`}</p>;
}

export const SharedPartsNote = () => (
  <p class={css.note}>
    会带上：版式、背景、字体、按钮和版块样式、版块顺序；不会带上：文字、图片、链接和账号。
  </p>
);
