/*
 * Draws the button for one collage template, with a small preview above its name and a mark on
 * members' templates. A stack layout is shown as three plain spans, styled by the class that bears
 * the layout's name. Other templates are drawn to scale from their own cells.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { isStackLayout } from '../collage/collage-layout.ts';
import type { CollageTemplate } from '../session/editor-config.ts';
import css from './template-tile.module.css';

interface TemplateTileProps {
  readonly template: CollageTemplate;
  readonly isSelected: boolean;
  readonly onTap: () => void;
}

export function TemplateTile({ template, isSelected, onTap }: TemplateTileProps) {
  return (
    <Pressable class={css.tile!} isOn={isSelected} testId={`pe-tpl-${template.code}`} onTap={onTap}>
      <span class={css.place}>
        {isStackLayout(template) ? (
          <span class={css[template.layout]}>
            <span />
            <span />
            <span />
          </span>
        ) : (
          <GridPreview template={template} />
        )}
      </span>
      <span class={css.name}>{template.name}</span>
      {template.member && <span class={css.member}>会员</span>}
    </Pressable>
  );
}

/**
 * The box in pixels that a grid preview has to fit into.
 */
const [widest, highest] = [60, 40];

function GridPreview({ template: { ratio, cells } }: { template: CollageTemplate }) {
  const aspect = ratio[0] / ratio[1];
  // The width follows from the tighter limit, and the height from the aspect. A ratio of 3:4 gives
  // min(60, 40 × 0.75) = 30, so 30 × 40; a ratio of 2:1 gives min(60, 80) = 60, so 60 × 30.
  const width = Math.min(widest, highest * aspect);
  return (
    <span class={css.grid} style={{ width: `${width}px`, aspectRatio: aspect }}>
      {cells.map(([left, top, wide, high], index) => (
        <span
          key={index}
          class={css.cell}
          style={{
            left: `${left * 100}%`,
            top: `${top * 100}%`,
            width: `${wide * 100}%`,
            height: `${high * 100}%`,
          }}
        />
      ))}
    </span>
  );
}
