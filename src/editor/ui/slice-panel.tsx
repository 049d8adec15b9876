/*
 * Renders the controls for cutting the selected picture and passes each choice to `slice`, which
 * holds the settings. The signals read while rendering bring the changes back, including the
 * number of pieces on the button. Count and direction are offered only in the `even` mode, because
 * the layout ignores them in the others. The count buttons simply pass one less or one more, as
 * `setCount` keeps the limits.
 */
import { FilledButton, RoundSymbolButton } from '../../ui/inputs/buttons.tsx';
import { ChoiceChipGroup } from '../../ui/inputs/choices.tsx';
import { FieldGroup } from '../../ui/inputs/form-rows.tsx';
import css from './image-editor.module.css';
import type { ImageEditorState } from './image-editor-state.ts';
import type { SliceDirection, SliceMode } from './slice-lines.ts';
import own from './slice-panel.module.css';

/**
 * The first entry is the value given to the layout, the second the label on the chip.
 */
const modes: readonly (readonly [SliceMode, string])[] = [
  ['even', '等分'],
  ['xhs', '小红书 3:4'],
  ['grid9', '九宫格'],
];
/**
 * `auto` follows the shape: a picture at least as high as wide is cut by horizontal lines, a wider
 * one by vertical lines.
 */
const directions: readonly (readonly [SliceDirection, string])[] = [
  ['auto', '自动'],
  ['h', '横切'],
  ['v', '竖切'],
];

export function SlicePanel({ editor }: { editor: ImageEditorState }) {
  const { slice } = editor;
  const { mode, count, direction } = slice.settings.value;
  // Lines in both directions multiply: two of each give 3 × 3 = 9 pieces. Without lines there is
  // still one piece, the whole picture.
  const pieces = slice.pieces.value.length;
  // Otherwise the button gets no handler. A single piece would only replace the picture by itself,
  // and cutting has to wait until the stage has loaded the picture without a problem.
  const canApply = pieces > 1 && !editor.isLoading.value && !editor.stage.problem.value;
  return (
    <>
      <p class={css.hint}>切选中的那张图。切线可以拖动；切好的几张按顺序替换原图。</p>
      <FieldGroup label="方式">
        <ChoiceChipGroup
          options={modes}
          value={mode}
          keyPrefix="pe-slice-mode"
          onSelect={(next) => slice.setMode(next)}
        />
      </FieldGroup>
      {mode === 'even' && (
        <FieldGroup label="份数">
          <div class={css.row}>
            <span class={own.count}>
              <RoundSymbolButton
                symbol="−"
                label="少一份"
                testId="pe-slice-minus"
                onTap={() => slice.setCount(count - 1)}
              />
              <output class={own.number} data-testid="pe-slice-n">
                {count}
              </output>
              <RoundSymbolButton
                symbol="+"
                label="多一份"
                testId="pe-slice-plus"
                onTap={() => slice.setCount(count + 1)}
              />
            </span>
            <ChoiceChipGroup
              options={directions}
              value={direction}
              label="方向"
              keyPrefix="pe-slice-dir"
              onSelect={(next) => slice.setDirection(next)}
            />
          </div>
        </FieldGroup>
      )}
      <div class={css.apply}>
        <FilledButton
          label={pieces > 1 ? `切成 ${pieces} 张` : '这张不用切'}
          testId="pe-slice-apply"
          busy={editor.busy.value}
          onTap={canApply ? () => void slice.apply() : undefined}
        />
      </div>
    </>
  );
}
