/*
 * Shows the form for a text block. An edit of the body takes its own path: it queues the raw text
 * as a setting and a paragraph version as content in a single call. The other choices each concern
 * one setting, which is written through `form`. Whether the body has formatting is worked out
 * once, from the content at opening, and decides if the warning appears above the body.
 */
import { useState } from 'preact/hooks';
import { RoundSymbolButton } from '../../../ui/inputs/buttons.tsx';
import { SegmentedChoice, ToggleChip } from '../../../ui/inputs/choices.tsx';
import { FieldSection } from '../../../ui/inputs/form-rows.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { InlineMessageBox } from '../../../ui/layers/messages.tsx';
import { asJsonMap, asJsonMapList, type JsonObject, jsonIntOrNull } from '../../../values/json.ts';
import type { BlockEditorState } from './block-editor-state.ts';
import css from './block-forms.module.css';
import { type BlockFormProps, NumberChoice, TextChoice, TextField } from './fields.tsx';

/**
 * Zero counts as set: marks of `{ a: false, b: '' }` are plain, while `{ a: 0 }` is formatting.
 */
const isSet = (mark: unknown) => mark !== null && mark !== undefined && mark !== false && mark !== '';

/** Whether the text has formatting that plain paragraphs would lose. */
export function hasRichFormatting(content: JsonObject): boolean {
  // A single hit is enough. A block of any type but 'p' counts even without marks; a 'p' counts
  // once one of its runs has a mark that is set.
  return asJsonMapList(asJsonMap(content.body).blocks).some(
    ({ type, runs }) =>
      type !== 'p' || asJsonMapList(runs).some(({ marks }) => Object.values(asJsonMap(marks)).some(isSet)),
  );
}

/** The formatted version that the service keeps beside the plain text: one paragraph for each line. */
export const plainParagraphs = (text: string): JsonObject => ({
  blocks: text.split('\n').map((line) => ({ type: 'p', runs: line ? [{ text: line }] : [] })),
});

/**
 * The range that the buttons of `FontSize` keep to, and the size shown while none is stored.
 */
const sizes = { least: 12, most: 28, usual: 15 };

export function TextForm({ form }: BlockFormProps) {
  // The warning stays while the form is open, also after the first edit has removed the formatting.
  const [wasRich] = useState(() => hasRichFormatting(form.block.peek().content));
  // Text and paragraphs must change together, or the two versions would differ. The new body
  // replaces the old one whole, marks included: "a\n\nb" becomes three paragraphs, the middle one
  // with no runs.
  const changeText = (text: string) =>
    form.editor.queueBlockChange(form.id, { config: { text }, content: { body: plainParagraphs(text) } });
  // For the text box, only a stored `false` selects '0'. A block without that setting therefore
  // shows '1', as if it were `true`.
  return (
    <>
      <TextField form={form} label="标题（选填）" name="title" limit={80} />
      {wasRich && (
        <div class={css.notice}>
          <InlineMessageBox
            neutral
            message="这段文字有加粗 / 列表等格式：在 App 里改正文后会变成普通段落。要保留格式请在网页编辑器里改。"
          />
        </div>
      )}
      <FieldSection label="正文">
        <FormTextInput
          value={form.text('text')}
          onInput={changeText}
          maxLength={4000}
          lines={5}
          testId="field-text"
        />
      </FieldSection>
      <NumberChoice
        form={form}
        label="超过几行折叠"
        name="fold"
        fallback={0}
        options={[
          [0, '不折叠'],
          [3, '3 行'],
          [5, '5 行'],
          [10, '10 行'],
        ]}
      />
      <FontSize form={form} />
      <TextChoice
        form={form}
        label="对齐"
        name="align"
        fallback="left"
        options={[
          ['left', '左'],
          ['center', '中'],
          ['right', '右'],
        ]}
      />
      <FieldSection label="文本框">
        <SegmentedChoice
          options={[
            ['1', '有'],
            ['0', '无'],
          ]}
          value={form.config.value.text_box === false ? '0' : '1'}
          onSelect={(value) => form.setConfigValue('text_box', value === '1', true)}
          look="compact"
          keyPrefix="seg-text_box"
        />
      </FieldSection>
      <TextChoice
        form={form}
        label="边框"
        name="border_style"
        fallback="none"
        options={[
          ['none', '无'],
          ['solid', '实线'],
          ['dashed', '虚线'],
          ['double', '双线'],
        ]}
      />
    </>
  );
}

/**
 * Steps the size by one and switches bold. A button at its end of the range gets no `onTap`: at 12
 * only plus works, at 28 only minus. A stored size outside the range is shown as it is and can
 * only be stepped back towards it, so 40 goes to 39.
 */
function FontSize({ form }: { form: BlockEditorState }) {
  // The fallback is for display only: nothing is stored until a button is tapped. From an unset
  // size, the first tap on plus stores 16.
  const size = jsonIntOrNull(form.config.value.font_size) ?? sizes.usual;
  const isBold = form.config.value.bold === true;
  const setSize = (next: number) => form.setConfigValue('font_size', next);
  return (
    <FieldSection label="字号">
      <div class={css.fontSize}>
        <RoundSymbolButton
          symbol="−"
          label="小一号"
          testId="font-minus"
          onTap={size > sizes.least ? () => setSize(size - 1) : undefined}
        />
        <output class={css.size}>{size}</output>
        <RoundSymbolButton
          symbol="+"
          label="大一号"
          testId="font-plus"
          onTap={size < sizes.most ? () => setSize(size + 1) : undefined}
        />
        <ToggleChip
          label="加粗"
          selected={isBold}
          testId="field-bold"
          onTap={() => form.setConfigValue('bold', !isBold, true)}
        />
      </div>
    </FieldSection>
  );
}
