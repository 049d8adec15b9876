/*
 * Draws the name field, the two buttons and the status line for a new tag, while `TagAddFormState`
 * does the work behind them. Submitting does not close the form: its owner has to take it away.
 */
import { useRef } from 'preact/hooks';
import { useScreenState } from '../../state/use-screen-state.ts';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { useBorrowedFocus } from '../../ui/layers/own-focus.ts';
import { StatusLine } from '../status-line.tsx';
import type { TagCreateResult } from './create-tag.ts';
import css from './tag-add-form.module.css';
import { TagAddFormState } from './tag-add-form-state.ts';

interface TagAddFormProps {
  readonly parentId: number;
  readonly initialName: string;
  /**
   * The form shows the message of the result but does not look at `ok`, so the owner must act on
   * success itself.
   */
  readonly onSubmit: (name: string) => Promise<TagCreateResult>;
  readonly onCancel: () => void;
}

/** Adds a tag below another one. */
export function TagAddForm({ parentId, initialName, onSubmit, onCancel }: TagAddFormProps) {
  const state = useScreenState(() => new TagAddFormState(initialName, onSubmit));
  const form = useRef<HTMLDivElement>(null);
  // Given as a function because `form.current` is still null during the first render; looking for
  // the input right here would throw.
  useBorrowedFocus(() => form.current!.querySelector('input'));
  // While this is true the field is disabled and both buttons lose their `onTap`, so a name cannot
  // be sent twice or cancelled halfway.
  const isBusy = state.busy.value;
  const submit = () => void state.submit();
  return (
    <div ref={form} class={css.form} data-testid={`tag-add-form-${parentId}`}>
      <AppTextInput
        value={state.name}
        onSubmit={submit}
        disabled={isBusy}
        label="Tag 名称"
        hint="Tag 名称"
        testId={`tag-add-name-${parentId}`}
      />
      <div class={css.buttons}>
        <FilledButton
          label={isBusy ? '处理中…' : '新增并选择'}
          onTap={isBusy ? undefined : submit}
          testId={`tag-add-submit-${parentId}`}
        />
        <OutlinedButton
          label="取消"
          onTap={isBusy ? undefined : onCancel}
          testId={`tag-add-cancel-${parentId}`}
        />
      </div>
      <StatusLine text={state.statusText.value} testId={`tag-add-status-${parentId}`} />
    </div>
  );
}
