/*
 * Draws the export side of the style sheet: a form for the name and the author switch, the code
 * just made, and the list of earlier codes. The fields write straight into the shared state, and
 * the buttons only start its actions, so the form must be filled before the code is made. Results
 * come back through the same state and redraw the tab.
 */
import { ActionPillButton, FilledButton, TextLinkButton } from '../../../ui/inputs/buttons.tsx';
import { FieldSection } from '../../../ui/inputs/form-rows.tsx';
import { SwitchRow } from '../../../ui/inputs/switches.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { SectionHeading } from '../../../ui/pages/page-frames.tsx';
import { textOrEmpty } from '../../../values/json.ts';
import { SharedPartsNote } from './member-styles-line.tsx';
import css from './style-share.module.css';
import type { StyleTabProps } from './style-share-sheet.tsx';

/** Makes a share code of the card's own style, and lists the codes made before. */
export function ExportTab({ state }: StyleTabProps) {
  // Unset until a code has been made; the panel with the copy button appears only then.
  const made = state.made.value;
  // Before the reply has come the list counts as empty, which also hides its heading.
  const shares = state.reply.value?.shares ?? [];
  return (
    <>
      <FieldSection label="模板名称">
        <FormTextInput value={state.name} hint="未命名排版" maxLength={16} testId="style-name" />
      </FieldSection>
      <div class={css.authorSwitch}>
        <SwitchRow
          label="显示我是作者"
          value={state.showsAuthor.value}
          onChange={(isOn) => {
            // Only stored here; it is sent as `show_author` when the share code is made.
            state.showsAuthor.value = isOn;
          }}
          testId="style-author"
        />
      </div>
      <SharedPartsNote />
      <FilledButton
        label="生成分享码"
        busy={state.busy.value}
        testId="style-make"
        onTap={() => void state.makeShareCode()}
      />
      {made && (
        <div class={css.made} data-testid="style-made">
          <strong class={css.madeCode} data-testid="style-made-code">
            {textOrEmpty(made.code)}
          </strong>
          <ActionPillButton label="复制" compact testId="style-copy" onTap={() => void state.copyMade()} />
        </div>
      )}
      {shares.length > 0 && <SectionHeading title="我分享过的" />}
      {shares.map(({ code, name, revoked }) => {
        // The code identifies the share throughout: as the row's key, in the test ids, and as what
        // is revoked.
        const text = textOrEmpty(code);
        // Only an explicit `true` marks a share as stopped. With the flag missing, the button to
        // stop it stays.
        return (
          <div key={text} class={css.share} data-testid={`share-${text}`}>
            <span class={css.shareName}>
              <strong>{textOrEmpty(name) || '未命名排版'}</strong>
              <span class={css.author}>{text}</span>
            </span>
            {revoked === true ? (
              <span class={css.author}>已停止</span>
            ) : (
              <TextLinkButton
                label="停止分享"
                testId={`share-revoke-${text}`}
                onTap={() => void state.revokeShare(text)}
              />
            )}
          </div>
        );
      })}
    </>
  );
}
