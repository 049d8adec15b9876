/*
 * Shows the controls for the collage: templates, three lengths, background, size and the button
 * that makes it. Values come from the collage's signals, choices and limits from the session's
 * config. A control hands its change to the collage state, and the changed signal redraws the
 * panel, so no copy of the look is kept here. The templates come with the first drawing, the
 * sliders once the step is above 0, and the rest once it is above 1.
 */
import { FilledButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { ColourSwatch } from '../../ui/inputs/colour-swatch.tsx';
import { FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { SliderRow } from '../../ui/inputs/slider-row.tsx';
import { opaqueColour } from '../../ui/look/colours.ts';
import { useDrawingSteps } from '../../ui/pages/use-drawing-steps.ts';
import { isStackLayout } from '../collage/collage-layout.ts';
import own from './collage-panel.module.css';
import css from './image-editor.module.css';
import type { ImageEditorState } from './image-editor-state.ts';
import { pickMarkColor } from './pick-colour.tsx';
import { TemplateTile } from './template-tile.tsx';

/**
 * For each slider, the field of the look that it changes, its label, and the config entry that
 * holds its maximum. Margin and gap share one limit. The const assertion keeps the names literal,
 * so that they can index the look and the config in typed code.
 */
const lengths = [
  ['margin', '外边距', 'spacingMax'],
  ['gap', '格间距', 'spacingMax'],
  ['radius', '圆角', 'radiusMax'],
] as const;

interface CollagePanelProps {
  readonly editor: ImageEditorState;
}

export function CollagePanel({ editor }: CollagePanelProps) {
  const { collage, session } = editor;
  const { templates, sizes, longNote } = session.config;
  // Compared by identity with the entries of the list, so it has to be the same object and not an
  // equal copy. Choosing a template goes by its code instead.
  const template = collage.template.value;
  // Drawn in several frames, so that loading pictures isn't held up.
  const step = useDrawingSteps(2);
  return (
    <>
      <p class={css.hint}>点一格选中后拖动可平移，双指缩放；拖动没选中的格子到另一格可以换位。</p>
      <FieldGroup label="版式">
        <div class={own.templates}>
          {templates.map((one, index) => (
            <TemplateTile
              key={index}
              template={one}
              isSelected={one === template}
              onTap={() => collage.setTemplate(one.code)}
            />
          ))}
        </div>
      </FieldGroup>
      {step > 0 &&
        lengths.map(([length, label, limit]) => (
          <SliderRow
            key={length}
            label={label}
            min={0}
            max={session.config[limit]}
            value={collage.look.value[length]}
            testId={`pe-${length}`}
            onChange={(value) => collage.change({ [length]: value })}
          />
        ))}
      {step > 1 && (
        <>
          <Background editor={editor} />
          <FieldGroup label="尺寸">
            <ChoiceChipGroup
              options={sizes}
              value={collage.look.value.size}
              keyPrefix="pe-size"
              onSelect={(next) => collage.change({ size: next })}
            />
          </FieldGroup>
          {isStackLayout(template) && longNote && <p class={css.hint}>{longNote}</p>}
          <div class={css.apply}>
            <FilledButton
              label="生成拼图"
              testId="pe-collage-apply"
              busy={editor.busy.value}
              onTap={() => void collage.apply()}
            />
          </div>
        </>
      )}
    </>
  );
}

function Background({ editor: { collage, session } }: CollagePanelProps) {
  const { colors } = session.config;
  // The flag is needed besides the colour: a picked colour may equal one of the palette, and then
  // the custom swatch alone is marked as selected.
  const { background, isCustom } = collage.look.value;
  const pick = async () => {
    const picked = await pickMarkColor(colors, background);
    // Without a picked colour the look stays as it was, including the flag.
    if (picked) collage.change({ background: picked, isCustom: true });
  };
  return (
    <FieldGroup label="底色">
      <div class={own.colours}>
        {colors.map((colour, index) => (
          <ColourSwatch
            key={index}
            colour={opaqueColour(colour)}
            label={colour}
            isSelected={!isCustom && colour === background}
            testId={`pe-color-${index}`}
            onTap={() => collage.change({ background: colour, isCustom: false })}
          />
        ))}
        <ColourSwatch
          label="自选颜色"
          isSelected={isCustom}
          testId="pe-color-pick"
          onTap={() => void pick()}
        />
      </div>
    </FieldGroup>
  );
}
