/*
 * Puts together the three tabs for choosing, importing and sharing styles. One state object, made
 * when the sheet opens, is shared by the tabs and the bars below them, so a choice made in a tab
 * is what the bottom bar previews and applies. Applying happens directly or after the preview page
 * has closed with a yes; restoring an earlier style is offered in the scrolling part of every tab.
 */
import { useAppScope } from '../../../app-scope.ts';
import { useLoadedState } from '../../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { SegmentedChoice } from '../../../ui/inputs/choices.tsx';
import { pushPage } from '../../../ui/layers/layers.tsx';
import { InlineMessageBox } from '../../../ui/layers/messages.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { LoadErrorView } from '../../../ui/pages/load-failures.tsx';
import { jsonIntOrNull, textOrEmpty } from '../../../values/json.ts';
import type { CardEditorState } from '../card-editor-state.ts';
import { SheetScroller } from '../sheets/editor-sheet.tsx';
import { ExportTab } from './export-tab.tsx';
import { ImportTab } from './import-tab.tsx';
import { PresetsTab } from './presets-tab.tsx';
import { StylePreviewPage } from './style-preview-page.tsx';
import css from './style-share.module.css';
import { StyleShareState } from './style-share-state.ts';

interface StyleShareSheetProps {
  readonly state: CardEditorState;
  readonly close: () => void;
}

/** The sheet with ready-made styles, and with codes by which creators hand theirs on. */
export function StyleShareSheet({ state: editor, close }: StyleShareSheetProps) {
  const app = useAppScope();
  // The state also gets `close`, since it closes the sheet itself after a style has been applied.
  const state = useLoadedState(() => new StyleShareState(editor, app, close));
  const tab = state.tab.value;
  const notice = state.notice.value;
  // A load error counts only while there is no reply at all; once something has loaded, the sheet
  // keeps showing it. The box below is drawn only for a notice, and this decides whether it offers
  // a retry.
  const failure = state.reply.value ? '' : state.loadError.value;
  return (
    <>
      <SheetHeader title="模板" />
      <SegmentedChoice
        options={[
          ['presets', '预设'],
          ['import', '导入'],
          ['export', '导出'],
        ]}
        value={tab}
        onSelect={(chosen) => state.chooseTab(chosen)}
        look="compact"
        label="模板"
      />
      {notice && (
        <div class={css.notice}>
          {failure ? (
            <LoadErrorView message={failure} onRetry={() => void state.load()} />
          ) : (
            <InlineMessageBox neutral message={notice} />
          )}
        </div>
      )}
      <SheetScroller>
        <div class={css.body}>
          {tab === 'presets' && <PresetsTab state={state} />}
          {tab === 'import' && <ImportTab state={state} />}
          {tab === 'export' && <ExportTab state={state} />}
          <Restoring state={state} />
        </div>
      </SheetScroller>
      {tab !== 'export' && <Applying state={state} editor={editor} />}
    </>
  );
}

export interface StyleTabProps {
  readonly state: StyleShareState;
}

/**
 * The bar stands outside the scroller, so it keeps its place below a long list. The export tab has
 * nothing to apply and goes without it.
 */
function Applying({ state, editor }: StyleTabProps & { editor: CardEditorState }) {
  const chosen = state.chosen.value;
  const template = state.template.value;
  const mode = state.mode.value;
  const isBusy = state.isApplying.value;
  // Relies on a chosen style: the preview button has no handler without one, which is why
  // `chosen!` holds here.
  const preview = async () => {
    const isWanted = await pushPage<boolean>((close) => (
      <StylePreviewPage editor={editor} style={chosen!} mode={mode} close={close} />
    ));
    // The sheet may have been closed while the preview was open; then a late yes must not apply
    // anything.
    if (isWanted && state.isShown) await state.applyChosen();
  };
  // Only the presets tab can name the style on the button, as `template` belongs to that tab even
  // while another is open.
  const label =
    state.tab.value !== 'presets'
      ? '套用这套模板'
      : template
        ? `套用「${textOrEmpty(template.name)}」`
        : '选择一个模板';
  return (
    <div class={css.applying}>
      <SegmentedChoice
        options={[
          ['appearance', '只换外观'],
          ['structure', '外观和版块'],
        ]}
        value={mode}
        onSelect={(next) => {
          state.mode.value = next;
        }}
        look="compact"
        keyPrefix="style-mode"
        label="套用方式"
      />
      <div class={css.buttons}>
        <ActionPillButton
          label="预览"
          testId="style-preview"
          onTap={chosen && !isBusy ? () => void preview() : undefined}
        />
        <ActionPillButton
          label={label}
          primary
          fillWidth
          busy={isBusy}
          testId="style-apply"
          onTap={chosen && (() => void state.applyChosen())}
        />
      </div>
    </div>
  );
}

function Restoring({ state }: StyleTabProps) {
  const { backup, original } = state.reply.value ?? {};
  // The original needs both the flag and a count of at least 1: available with a count of 0, or
  // with none, offers no button. The backup needs its flag alone.
  const hasOriginal = original?.available === true && (jsonIntOrNull(original.count) ?? 0) >= 1;
  if (backup?.available !== true && !hasOriginal) return null;
  // Gives the handler for one of the two buttons, or none while the state is busy; false stands
  // for the backup, true for the original.
  const restore = (isOriginal: boolean) =>
    state.busy.value ? undefined : () => void state.restore(isOriginal);
  return (
    <div class={css.restoring}>
      <ChipWrap>
        {backup?.available === true && (
          <ActionPillButton
            label="恢复导入前的样式"
            compact
            testId="style-restore-backup"
            onTap={restore(false)}
          />
        )}
        {hasOriginal && (
          <ActionPillButton
            label={original.needs_membership === true ? '开通会员后恢复原排版' : '恢复原排版'}
            compact
            testId="style-restore-original"
            onTap={restore(true)}
          />
        )}
      </ChipWrap>
    </div>
  );
}
