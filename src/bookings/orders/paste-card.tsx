/*
 * Shows a text box for a pasted chat message and a button that has it parsed into the order form.
 * The card holds no state of its own: text, notes and errors live in `paste`, and the fields still
 * to be filled in `form.missing`. It does not save; the notices ask the user to check the result
 * first.
 */
import { ActionPillButton } from '../../ui/inputs/buttons.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { CardBox } from '../../ui/pages/cards.tsx';
import type { BookingEditorState } from './booking-editor-state.ts';
import css from './paste-card.module.css';

const hint = '把对方发来的拍摄信息整段粘进来，例如：cn 小白 芙宁娜 单人 4张 11.23 10:30-10:50 定金20 尾款20';

/** Fills a new order from the chat in which it was agreed. */
export function PasteCard({ state: { busy, paste, form } }: { state: BookingEditorState }) {
  const notes = paste.notes.value;
  const error = paste.errorText.value;
  const isComplete = form.missing.value.size === 0;
  const filled = isComplete
    ? '已按识别结果填好，核对无误后点“保存”。'
    : '已按识别结果填好，标黄的没有识别出来，请补上；核对无误后点“保存”。';
  // The whole card is inert while the editor is busy, whereas `paste.busy` marks only the button.
  // An empty list of notes still counts as a result, so the filled notice appears then too. It
  // gives way to an error only when no field is missing; otherwise both are shown, so that the
  // marked fields stay explained.
  return (
    <div class={css.card} inert={busy.value}>
      <CardBox fill="var(--amber-fill)" testId="bk-paste">
        <h2 class={css.title}>粘贴识别</h2>
        <AppTextInput
          value={paste.text}
          onInput={(text) => paste.type(text)}
          hint={hint}
          label="粘贴识别"
          lines={3}
          maxLength={4000}
        />
        <div class={css.button}>
          <ActionPillButton
            label="识别并填入"
            primary
            compact
            busy={paste.busy.value}
            onTap={() => void paste.parseAndFill()}
            testId="bk-paste-go"
          />
        </div>
        <ArrivingContent>
          <div class={css.notes}>
            <InlineMessageBox message={error} />
            {notes && !(error && isComplete) && <NoticeBanner message={filled} />}
            {notes?.includes('character_ambiguous') && (
              <NoticeBanner message="同名角色不止一个，请点“从角色 Tag 选”确认是哪一个。" />
            )}
            <NoticeBanner message="只按规则识别文字，不会发给任何人；识别结果要你确认后才保存。" />
          </div>
        </ArrivingContent>
      </CardBox>
    </div>
  );
}
