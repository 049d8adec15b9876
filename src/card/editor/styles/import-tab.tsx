/*
 * Takes a share code by typing or pasting, has the state look it up, and shows the style that was
 * found. The code field is bound to the state, so both buttons work on the same text, and the
 * result panel appears once the state holds a found share. The short description of a style is a
 * plain function that can be tested without drawing.
 */
import { useRef } from 'preact/hooks';
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { showSnackMessage } from '../../../ui/layers/messages.tsx';
import { isJsonObject, type JsonObject, jsonIntOrNull, textOrEmpty } from '../../../values/json.ts';
import { MemberStylesLine, SharedPartsNote } from './member-styles-line.tsx';
import css from './style-share.module.css';
import type { StyleTabProps } from './style-share-sheet.tsx';

/** In a few words what a style looks like. */
export function styleShareSummary(share: JsonObject): string[] {
  // The labels may stand in a nested summary or directly on the share.
  const source = isJsonObject(share.summary) ? share.summary : share;
  const labels = [source.layout_label, source.background_label, source.font_label, source.button_label];
  // The count is taken from the share first, then from the summary. With `blocks: 3` beside a
  // summary whose layout is 票根 and whose font is blank, the result is 票根 and 3 个版块; a count of 0
  // adds no chip.
  const blocks = jsonIntOrNull(share.blocks) ?? jsonIntOrNull(source.blocks) ?? 0;
  return [...labels.map(textOrEmpty), blocks > 0 ? `${blocks} 个版块` : ''].filter((text) => text !== '');
}

export function ImportTab({ state }: StyleTabProps) {
  // The input is inside another component, so it is reached through the row around it.
  const row = useRef<HTMLDivElement>(null);
  const found = state.found.value;
  const isBusy = state.busy.value;
  const paste = async () => {
    if (await state.pasteCode()) return;
    // The browser doesn't let the app read the clipboard: the user pastes into the focused field.
    row.current?.querySelector('input')?.focus();
    showSnackMessage('请长按输入框粘贴');
  };
  // While the state is busy both buttons lose their handler, so no second lookup starts before the
  // first has ended.
  return (
    <>
      <div ref={row} class={css.code}>
        <FormTextInput
          value={state.code}
          hint="TV-XXXX-XXXX"
          label="分享码"
          maxLength={200}
          testId="style-code"
        />
        <ActionPillButton
          label="粘贴"
          compact
          testId="style-paste"
          onTap={isBusy ? undefined : () => void paste()}
        />
        <ActionPillButton
          label="识别"
          compact
          primary
          testId="style-lookup"
          onTap={isBusy ? undefined : () => void state.lookup()}
        />
      </div>
      {found && <FoundStyle share={found} state={state} />}
      <SharedPartsNote />
    </>
  );
}

function FoundStyle({ share, state }: StyleTabProps & { share: JsonObject }) {
  const author = textOrEmpty(share.author);
  return (
    <div class={css.panel} data-testid="style-found">
      <strong>{textOrEmpty(share.name) || '未命名排版'}</strong>
      {author && <span class={css.author}>来自 @{author}</span>}
      <ChipWrap>
        {styleShareSummary(share).map((text) => (
          <span key={text} class={css.chip}>
            {text}
          </span>
        ))}
      </ChipWrap>
      <MemberStylesLine item={share} mode={state.mode.value} />
    </div>
  );
}
