/*
 * Draws the page for changing the name after "@" and the question asked before the change goes
 * out. The page gives useScreenState a factory for HandleEditorState, reads the state's signals
 * while rendering, and offers one save callback to both the frame and the text field. A successful
 * save ends in `onClose`, the same callback that the back button uses.
 */
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { EditPageFrame } from '../../ui/inputs/form-rows.tsx';
import { BareTextInput, InputFrame } from '../../ui/inputs/text-inputs.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import type { HandleStatus } from '../settings/profile-settings.ts';
import { formatDateYmd } from '../settings/service-times.ts';
import css from './editors.module.css';
import { cleanHandle, HandleEditorState } from './handle-editor-state.ts';

interface HandleEditorProps {
  readonly status: HandleStatus;
  readonly save: (handle: string) => Promise<void>;
  readonly onClose: () => void;
}

export function HandleEditorPage({ status, save, onClose }: HandleEditorProps) {
  const app = useAppScope();
  const state = useScreenState(
    () => new HandleEditorState(app, { status, save, confirm: confirmHandle, onDone: onClose }),
  );
  const isBusy = state.busy.value;
  // Undefined while nothing can be saved, so the frame and the field lose their handler under one
  // condition.
  const submit = state.canSave.value ? () => void state.save() : undefined;
  // An empty text here, or from the formatter, leaves out the second message box.
  const next = status.canChange ? '' : formatDateYmd(status.nextChangeAt);
  return (
    <EditPageFrame
      title="识别码"
      onBack={onClose}
      onSave={submit}
      busy={isBusy}
      errorText={state.errorText.value}
      testId="edit-handle"
    >
      <div class={css.stack}>
        <InputFrame leading={<span class={css.at}>@</span>}>
          <BareTextInput
            value={state.handle}
            label="识别码"
            keyboard="url"
            clean={cleanHandle}
            maxLength={20}
            disabled={!status.canChange || isBusy}
            faulty={state.isFaulty(state.handle)}
            autofocus={status.canChange}
            testId="edit-text"
            onSubmit={submit}
          />
        </InputFrame>
        <InlineMessageBox neutral message="6–20 位英文字母或数字，不区分大小写；每个月只能改一次。" />
        {next && <InlineMessageBox neutral message={`下次可修改：${next}`} testId="handle-next" />}
      </div>
    </EditPageFrame>
  );
}

/**
 * Declared below its use, which works because the page function first runs after the module has
 * been evaluated.
 */
const confirmHandle = (handle: string) =>
  showConfirmDialog({
    title: '修改识别码',
    message: `识别码改为 @${handle}？\n改完一个月内不能再改，原来的主页地址会自动跳转到新地址。`,
    confirmLabel: '确定修改',
    confirmTestId: 'handle-confirm',
  });
