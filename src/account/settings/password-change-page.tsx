/*
 * Shows three obscured fields bound to the signals of one `PasswordChangeState`, which compares
 * the entries, sends the request and holds the error shown below them. Saving ends in the callback
 * that closes the page with true, while the back button closes it without a result.
 */
import { useAppScope } from '../../app-scope.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { LabeledTextField } from '../../ui/inputs/form-rows.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { AuthErrorSlot } from '../auth/auth-pieces.tsx';
import { shortestPassword } from '../auth/password-length.ts';
import { PasswordChangeState } from './password-change-state.ts';
import { SecurityPageFrame } from './security-page-frame.tsx';

/** Closes with true once the password has changed. */
export function PasswordChangePage({ onClose }: { onClose: (result?: boolean) => void }) {
  const app = useAppScope();
  const state = useScreenState(() => new PasswordChangeState(app, () => onClose(true)));
  const isBusy = state.busy.value;
  // The shared props come first in each field, so what a field sets after the spread wins: the
  // current password replaces `new-password` with its own autocomplete value. While a save runs,
  // the fields are disabled and the button loses its `onTap`, which the frame treats as disabled
  // too.
  const field = { obscured: true, disabled: isBusy, autocomplete: 'new-password' } as const;
  return (
    <SecurityPageFrame
      title="修改密码"
      onBack={() => onClose()}
      testId="password-page"
      action={{
        label: isBusy ? '保存中…' : '保存',
        onTap: isBusy ? undefined : () => void state.save(),
        testId: 'password-save',
      }}
    >
      <LabeledTextField
        {...field}
        label="当前密码"
        value={state.current}
        autocomplete="current-password"
        faulty={state.isFaulty(state.current)}
        testId="password-old"
      />
      <LabeledTextField
        {...field}
        label="新密码"
        value={state.password}
        hint={`至少 ${shortestPassword.whenChanged} 位`}
        faulty={state.isFaulty(state.password)}
        testId="password-new"
      />
      <LabeledTextField
        {...field}
        label="再输一次新密码"
        value={state.repeated}
        faulty={state.isFaulty(state.repeated)}
        testId="password-again"
      />
      <NoticeBanner message="改好后，除这台手机外，其他已登录的设备都会退出登录。" />
      <AuthErrorSlot state={state} testId="password-error" />
    </SecurityPageFrame>
  );
}
