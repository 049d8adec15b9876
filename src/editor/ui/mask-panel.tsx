/*
 * Draws the controls for hiding parts of the selected picture. Shape, effect, sizes and colour are
 * read from the `settings` signal of `MaskState` and written back with `change`, which merges the
 * given fields into the rest. They apply to the marks set afterwards, as each mark is made from
 * the settings of that moment. Undo and redo instead work on the history of the selected picture.
 */
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup, ChoicePill } from '../../ui/inputs/choices.tsx';
import { FieldGroup } from '../../ui/inputs/form-rows.tsx';
import { SliderRow } from '../../ui/inputs/slider-row.tsx';
import type { MaskEffect } from '../pixels/mask-mark.ts';
import { editorLimit } from '../session/editor-config.ts';
import css from './image-editor.module.css';
import type { ImageEditorState } from './image-editor-state.ts';
import type { MaskShape } from './mask-state.ts';
import { pickMarkColor } from './pick-colour.tsx';

const shapes: readonly (readonly [MaskShape, string])[] = [
  ['rect', '框选'],
  ['brush', '涂抹'],
];
const effects: readonly (readonly [MaskEffect, string])[] = [
  ['mosaic', '马赛克'],
  ['blur', '模糊'],
  ['solid', '色块'],
];
/**
 * The first one equals the initial colour in `MaskState`, so a chip is selected from the start.
 */
const colours: readonly (readonly [string, string])[] = [
  ['#000000', '黑'],
  ['#FFFFFF', '白'],
];

interface MaskPanelProps {
  readonly editor: ImageEditorState;
}

export function MaskPanel({ editor }: MaskPanelProps) {
  const { mask } = editor;
  // Reading the signal here draws the panel again after each change, so that only the controls
  // that matter for the chosen shape and effect are shown: a blurring brush, for example, has the
  // sliders for blur and brush.
  const { shape, effect } = mask.settings.value;
  return (
    <>
      <p class={css.hint}>在选中的图上框选或涂抹要遮住的地方，不会自动识别人脸、车牌，需要自己框。</p>
      <FieldGroup label="方式">
        <ChoiceChipGroup
          options={shapes}
          value={shape}
          keyPrefix="pe-shape"
          onSelect={(next) => mask.change({ shape: next })}
        />
      </FieldGroup>
      <FieldGroup label="效果">
        <ChoiceChipGroup
          options={effects}
          value={effect}
          keyPrefix="pe-effect"
          onSelect={(next) => mask.change({ effect: next })}
        />
      </FieldGroup>
      {effect === 'mosaic' && <SizeSlider editor={editor} size="block" label="块大小" />}
      {effect === 'blur' && <SizeSlider editor={editor} size="blur" label="模糊" />}
      {effect === 'solid' && <SolidColour editor={editor} />}
      {shape === 'brush' && <SizeSlider editor={editor} size="brush" label="笔刷" />}
      <Steps editor={editor} />
    </>
  );
}

interface SizeSliderProps extends MaskPanelProps {
  /**
   * Used both as the field of `MaskSettings` and as the start of the configuration keys: `block`
   * reads `block_min` and `block_max` and changes `settings.block`. A new size needs the same name
   * in both places.
   */
  readonly size: 'block' | 'blur' | 'brush';
  readonly label: string;
}

function SizeSlider({ editor: { mask, session }, size, label }: SizeSliderProps) {
  return (
    <SliderRow
      label={label}
      min={editorLimit(session.config, `${size}_min`)}
      max={editorLimit(session.config, `${size}_max`)}
      value={mask.settings.value[size]}
      testId={`pe-${size}`}
      onChange={(value) => mask.change({ [size]: value })}
    />
  );
}

function SolidColour({ editor: { mask, session } }: MaskPanelProps) {
  // `isCustom` decides which control looks selected: when it is set, the chips get no value and
  // the pill is lit instead. Colour and flag therefore have to change together.
  const { color, isCustom } = mask.settings.value;
  const pick = async () => {
    const picked = await pickMarkColor(session.config.colors, color);
    // Going back from the sheet gives `undefined`, which leaves the earlier colour and flag as
    // they were.
    if (picked) mask.change({ color: picked, isCustom: true });
  };
  return (
    <FieldGroup label="颜色">
      <div class={css.row}>
        <ChoiceChipGroup
          options={colours}
          value={isCustom ? undefined : color}
          keyPrefix="pe-solid"
          onSelect={(next) => mask.change({ color: next, isCustom: false })}
        />
        <ChoicePill label="取色" selected={isCustom} testId="pe-solid-pick" onTap={() => void pick()} />
      </div>
    </FieldGroup>
  );
}

function Steps({ editor: { session, selected, mask } }: MaskPanelProps) {
  const image = selected.value;
  // Each picture has its own history, so selecting another one changes what the buttons do.
  // Without a picture there is no history; `undone` is then 0 and both buttons get no handler.
  const history = image && session.historyOf(image.id);
  // The number of steps that can be taken back, also shown as the number of marks. It is not the
  // number of taps on undo: that lowers it.
  const undone = history?.undo.value ?? 0;
  return (
    <div class={css.row}>
      <ActionPillButton
        label="撤销"
        compact
        testId="pe-undo"
        onTap={image && undone > 0 ? () => mask.undo(image) : undefined}
      />
      <ActionPillButton
        label="重做"
        compact
        testId="pe-redo"
        onTap={image && history?.redo.value ? () => mask.redo(image) : undefined}
      />
      {history && undone > 0 && (
        <span class={css.steps} data-testid="pe-undo-n">
          已打码 {undone} 处（最多可撤销 {history.capacity} 步）
        </span>
      )}
    </div>
  );
}
