/*
 * Draws a background preset as a small tile: the preset's own layers at the back, three bars over
 * them, then a check mark if it is selected. The member badge shows only if `member` is exactly
 * `true`. The tile keeps no state and has no tap handler, so size, selection and taps are the
 * parent's business.
 */
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { MemberBadge } from '../../../ui/pages/cards.tsx';
import { asJsonMap, asJsonMapList, type JsonObject } from '../../../values/json.ts';
import { CardBackgroundLayers } from '../../view/card-background-layers.tsx';
import css from './background-preset-tile.module.css';

/** A background with three bars for the card on it. Fills its parent. */
export function BackgroundPresetTile({ preset, isSelected }: { preset: JsonObject; isSelected: boolean }) {
  return (
    <span class={css.tile}>
      <CardBackgroundLayers layers={asJsonMapList(asJsonMap(preset.background).layers)} />
      <i class={css.bar} />
      <i class={css.bar} />
      <i class={css.bar} />
      {isSelected && (
        <span class={css.check}>
          <PathIcon commands={icons.check} size={12} strokeWidth={3} />
        </span>
      )}
      {preset.member === true && (
        <span class={css.badge}>
          <MemberBadge />
        </span>
      )}
    </span>
  );
}
