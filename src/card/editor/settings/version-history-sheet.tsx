/*
 * Lists the stored versions of the card, with a field and a button for storing a new one, and lets
 * the user preview, restore or delete them. Changes go through the `VersionHistoryState` made
 * here, whose signals redraw the sheet; only the preview gets its card straight from the editor's
 * api. While `busy` is set, saving, restoring and deleting lose their tap handlers, but previews
 * can still be opened.
 */
import { useState } from 'preact/hooks';
import { useLoadedState } from '../../../state/use-screen-state.ts';
import { ActionPillButton, ChipWrap } from '../../../ui/inputs/buttons.tsx';
import { FormTextInput } from '../../../ui/inputs/text-inputs.tsx';
import { showConfirmDialog } from '../../../ui/layers/dialogs.tsx';
import { pushPage } from '../../../ui/layers/layers.tsx';
import { InlineMessageBox } from '../../../ui/layers/messages.tsx';
import { SheetHeader } from '../../../ui/layers/sheets.tsx';
import { LoadErrorView } from '../../../ui/pages/load-failures.tsx';
import type { CardEditorState } from '../card-editor-state.ts';
import { LoadedCardPreview } from '../preview/loaded-card-preview.tsx';
import { SheetScroller } from '../sheets/editor-sheet.tsx';
import css from './version-history.module.css';
import { type CardVersion, VersionHistoryState } from './version-history-state.ts';

/** Earlier states of the card, to be looked at, brought back and kept. */
export function VersionHistorySheet({ editor }: { editor: CardEditorState }) {
  const state = useLoadedState(() => new VersionHistoryState(editor));
  const [note, setNote] = useState('');
  const versions = state.reply.value;
  // Shown in one of two places: above the list if there are versions, which then stay visible, or
  // else instead of the list, with a way to try again.
  const error = state.loadError.value;
  const isBusy = state.busy.value;
  return (
    <>
      <SheetHeader
        title="版本历史"
        trailing={versions && <span class={css.count}>{`${versions.count} / ${versions.limit}`}</span>}
      />
      {versions && <InlineMessageBox message={error} />}
      <div class={css.new}>
        <FormTextInput
          value={note}
          onInput={setNote}
          hint="备注（选填）"
          label="备注"
          maxLength={versions?.longestNote ?? 30}
          testId="version-note"
        />
        <ActionPillButton
          label="保存为版本"
          compact
          primary
          testId="version-save"
          onTap={versions?.isFull || isBusy ? undefined : () => void state.save(note)}
        />
      </div>
      {versions?.isFull && <p class={css.full}>手动版本已满，先删掉一个再保存</p>}
      <SheetScroller>
        {versions ? (
          versions.items.map((version) => (
            <VersionRow key={version.id} version={version} editor={editor} state={state} isBusy={isBusy} />
          ))
        ) : (
          <LoadErrorView message={error} onRetry={() => void state.load()} />
        )}
      </SheetScroller>
    </>
  );
}

interface VersionRowProps {
  readonly version: CardVersion;
  readonly editor: CardEditorState;
  readonly state: VersionHistoryState;
  readonly isBusy: boolean;
}

function VersionRow({ version, editor, state, isBusy }: VersionRowProps) {
  const { id, note } = version;
  const restore = async () => {
    const isWanted = await showConfirmDialog({
      message: '恢复会替换当前卡片（当前状态会先另存一个版本）。确定恢复？',
      confirmLabel: '恢复',
      confirmTestId: 'confirm-restore',
    });
    // The sheet may have gone while the dialog waited, so `isShown` is read after the answer: a
    // late yes must not replace the card from a sheet that the user has left.
    if (isWanted && state.isShown) await state.restore(version);
  };
  // The list holds only facts about a version, not its card, so the card is fetched by id once the
  // page opens.
  const openPreview = () =>
    void pushPage((close) => (
      <LoadedCardPreview
        title={`版本预览 · ${version.createdAt}`}
        load={(signal) => editor.api.fetchVersionCard(id, signal)}
        onClose={close}
      />
    ));
  // The current version gets no restore button, as the card already equals it, and only versions
  // stored by the user get one for deleting. The separator belongs to the note: 草稿 with 5 blocks
  // reads `草稿 · 5 个版块`, and without a note just `5 个版块`.
  return (
    <div class={css.version} data-testid={`version-${id}`}>
      <p class={css.title}>
        {`${version.createdAt}  ${version.kind}`}
        {version.isCurrent && <span class={css.current}>当前</span>}
      </p>
      <p class={css.count}>{`${note && `${note} · `}${version.blockCount} 个版块`}</p>
      <ChipWrap>
        <ActionPillButton label="预览" compact testId={`version-preview-${id}`} onTap={openPreview} />
        {!version.isCurrent && (
          <ActionPillButton
            label="恢复"
            compact
            testId={`version-restore-${id}`}
            onTap={isBusy ? undefined : () => void restore()}
          />
        )}
        {version.isManual && (
          <ActionPillButton
            label="删除"
            compact
            danger
            testId={`version-delete-${id}`}
            onTap={isBusy ? undefined : () => void state.delete(version)}
          />
        )}
      </ChipWrap>
    </div>
  );
}
