/*
 * Draws an editor for one profile text, as a single line or, with `multiline`, as a field of six
 * lines. The props serve twice: the page takes its title, length and callbacks from them, and the
 * same object goes to TextEditorState as the field to edit.
 */
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { EditPageFrame } from '../../ui/inputs/form-rows.tsx';
import { BareTextInput, InputFrame, MultilineInputField } from '../../ui/inputs/text-inputs.tsx';
import { TextEditorState, type TextField } from './text-editor-state.ts';

interface TextEditorProps extends TextField {
  readonly title: string;
  readonly maxLength: number;
  readonly onClose: () => void;
  readonly testId: string;
}

/** Edits one text of the profile. */
export function TextFieldEditorPage(props: TextEditorProps) {
  const { title, maxLength, multiline, onClose, testId } = props;
  const app = useAppScope();
  const state = useScreenState(() => new TextEditorState(app, props, onClose));
  const isBusy = state.busy.value;
  const save = state.canSave.value ? () => void state.save() : undefined;
  // Shared by both kinds of input. Only the single line also gets onSubmit; the multiline field is
  // saved through the frame.
  const input = {
    value: state.text,
    label: title,
    hint: title,
    maxLength,
    disabled: isBusy,
    faulty: state.isFaulty(state.text),
    autofocus: true,
    testId: 'edit-text',
  };
  return (
    <EditPageFrame
      title={title}
      onBack={onClose}
      onSave={save}
      busy={isBusy}
      errorText={state.errorText.value}
      testId={testId}
    >
      {multiline ? (
        <MultilineInputField {...input} lines={6} />
      ) : (
        <InputFrame>
          <BareTextInput {...input} onSubmit={save} />
        </InputFrame>
      )}
    </EditPageFrame>
  );
}
