/*
 * Draws one template as a tile that can be tapped: a thumbnail, the name, a badge for members'
 * templates and a check mark on the selected one. The tile holds no state; the parent passes the
 * selection and handles the tap. Template fields come as loose JSON and are turned into text or a
 * map here, before they reach the drawing parts.
 */
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { parseHexColor } from '../../../ui/look/colours.ts';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { asJsonMap, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import { CardLayoutArt } from '../../layouts/card-layout-art.tsx';
import { layoutDrawings } from '../../layouts/layout-drawings.tsx';
import { parseCardBackground } from '../../model/parse-card-background.ts';
import { CardBackgroundLayers } from '../../view/card-background-layers.tsx';
import css from './template-tile.module.css';

interface TemplateTileProps {
  readonly template: JsonObject;
  readonly isSelected: boolean;
  readonly onTap: () => void;
}

export function TemplateTile({ template, isSelected, onTap }: TemplateTileProps) {
  const [id, name, layoutLabel] = [template.id, template.name, template.layout_label].map(textOrEmpty);
  // Only a real `true` counts, so a missing or odd value shows no badge.
  const isForMembers = template.member === true;
  return (
    <Pressable class={css.tile!} isOn={isSelected} testId={`tpl-${id}`} onTap={onTap}>
      <TemplateThumbnail layout={textOrEmpty(template.layout)} thumb={asJsonMap(template.thumb)} />
      <span class="for-readers">模板：</span>
      <span class={css.name}>
        {name}
        {isForMembers && (
          <span class={css.members} data-testid={`tpl-vip-${id}`}>
            会员
          </span>
        )}
      </span>
      <span class={css.layout}>{layoutLabel}</span>
      {isSelected && (
        <span class={css.check} data-testid={`tpl-check-${id}`}>
          <PathIcon commands={icons.check} size={15} strokeWidth={2.5} />
        </span>
      )}
    </Pressable>
  );
}

/** The layout's drawing in the template's own colours. */
function TemplateThumbnail({ layout, thumb }: { layout: string; thumb: JsonObject }) {
  // A layout without a drawing of its own falls back to the classic one, and the test id then says
  // `classic` too.
  const key = layoutDrawings.has(layout) ? layout : 'classic';
  // With no layers from the template's background, none are drawn and the art is told to bring its
  // own ground.
  const layers = parseCardBackground(textOrEmpty(thumb.bg));
  return (
    <span class={css.thumb} data-testid={`tpl-thumb-${key}`}>
      {layers.length > 0 && <CardBackgroundLayers layers={layers} />}
      <span class={css.art}>
        <CardLayoutArt
          layout={key}
          hasGround={layers.length === 0}
          ink={parseHexColor(textOrEmpty(thumb.ink))}
        />
      </span>
    </span>
  );
}
