/*
 * Shows one of three views of the deletion status: a pending request that can be withdrawn, a
 * notice for accounts that may not delete themselves, or the form for a new request. The frame's
 * action button is chosen from the same status, so button and content change together. Without a
 * status the page shows the load error view, which can load again. The entries live in the signals
 * of AccountDeletionState, which also sends the requests.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { ChipWrap, TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { ChoicePill } from '../../ui/inputs/choices.tsx';
import { LabeledTextField } from '../../ui/inputs/form-rows.tsx';
import { InlineMessageBox } from '../../ui/layers/messages.tsx';
import { SheetParagraph, SheetTitle } from '../../ui/layers/sheets.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { AuthCheckRow, AuthErrorSlot } from '../auth/auth-pieces.tsx';
import { AccountDeletionState } from './account-deletion-state.ts';
import { SecurityPageFrame } from './security-page-frame.tsx';
import css from './security-pages.module.css';
import type { DeletionStatus } from './security-records.ts';

/** Stays open after a request, as the user can withdraw it on the same page. */
export function AccountDeletionPage({ onClose }: { onClose: () => void }) {
  const app = useAppScope();
  const state = useLoadedState(() => new AccountDeletionState(app));
  // The state marks the request as pending, or as withdrawn, before it reads the status again, so
  // the page switches views without waiting for that read.
  const status = state.status.value;
  const error = state.errorText.value;
  return (
    <SecurityPageFrame
      title="注销账号"
      onBack={() => onClose()}
      testId="deletion-page"
      action={status && actionFor(state, status)}
    >
      {status ? (
        <>
          <Content state={state} status={status} />
          <AuthErrorSlot state={state} testId="deletion-error" />
        </>
      ) : (
        <LoadErrorView message={error} onRetry={() => void state.load()} />
      )}
    </SecurityPageFrame>
  );
}

function actionFor(state: AccountDeletionState, { isPending, isAllowed }: DeletionStatus) {
  const isBusy = state.busy.value;
  // Tested before isAllowed, as in Content: a pending request can be withdrawn even by an account
  // that may not ask for a new one.
  if (isPending) {
    const onTap = isBusy ? undefined : () => void state.withdraw();
    return { label: '撤销注销', onTap, testId: 'deletion-cancel' };
  }
  // Without an action, the notice in Content stands alone.
  if (!isAllowed) return undefined;
  // The button has no handler until the box is ticked. The state tests the box too, and clears it
  // after a request, so the next one starts with the button off again.
  const onTap = isBusy || !state.isConfirmed.value ? undefined : () => void state.request();
  return { label: '申请注销', onTap, testId: 'deletion-submit', danger: true };
}

function Content({ state, status }: { state: AccountDeletionState; status: DeletionStatus }) {
  const { coolingDays, isAllowed, isPending, remainingDays } = status;
  if (isPending) {
    const when =
      remainingDays === undefined ? '账号会在冷静期结束后注销。' : `还有 ${remainingDays} 天进入注销。`;
    // With 12 days left the text reads "还有 12 天进入注销。冷静期内可以随时撤销，撤销后账号照常使用。". Without a number it is
    // "账号会在冷静期结束后注销。冷静期内可以随时撤销。".
    const after = remainingDays === undefined ? '' : '，撤销后账号照常使用';
    return (
      <>
        <SheetTitle text="注销申请已提交" />
        <SheetParagraph text={`${when}冷静期内可以随时撤销${after}。`} />
      </>
    );
  }
  if (!isAllowed) {
    return <InlineMessageBox neutral message="站长与管理员账号不能自行注销，请联系其他管理员处理。" />;
  }
  return (
    <>
      <SheetTitle text="注销账号" />
      <SheetParagraph
        text={`提交后进入 ${coolingDays} 天冷静期，期间可以撤销；冷静期结束后账号、作品、收藏等数据将被删除，无法恢复。`}
      />
      <Proof state={state} status={status} />
      <AuthCheckRow
        value={state.isConfirmed.value}
        onChange={(isConfirmed) => {
          state.isConfirmed.value = isConfirmed;
        }}
        name="我已了解注销的后果"
        testId="deletion-confirm"
      >
        <b class={css.strong}>我已了解注销的后果</b>
      </AuthCheckRow>
    </>
  );
}

/** Proves that the owner of the account asks: by the password, or by a code sent to the bound phone. */
function Proof({ state, status }: { state: AccountDeletionState; status: DeletionStatus }) {
  const isBusy = state.busy.value;
  // Starts as false, so the password is asked for when text messages are off and the two pills are
  // missing.
  const usesCode = state.usesCode.value;
  // Returns the handler for one pill. Password and code have a signal each, so switching to and
  // fro keeps what was typed, and request sends only the proof selected at that moment.
  const choose = (value: boolean) => () => {
    state.usesCode.value = value;
  };
  return (
    <>
      {status.smsEnabled && (
        <ChipWrap>
          <ChoicePill label="用密码确认" selected={!usesCode} onTap={choose(false)} />
          <ChoicePill
            label={`短信验证（${status.phone}）`}
            selected={usesCode}
            testId="deletion-use-code"
            onTap={choose(true)}
          />
        </ChipWrap>
      )}
      {usesCode ? (
        <div>
          <LabeledTextField
            label="短信验证码"
            value={state.code}
            keyboard="whole"
            autocomplete="one-time-code"
            disabled={isBusy}
            faulty={state.isFaulty(state.code)}
            testId="deletion-code"
          />
          <TextLinkButton label="发送验证码" onTap={isBusy ? undefined : () => void state.sendCode()} />
        </div>
      ) : (
        <LabeledTextField
          label="登录密码"
          value={state.password}
          obscured
          autocomplete="current-password"
          disabled={isBusy}
          faulty={state.isFaulty(state.password)}
          testId="deletion-password"
        />
      )}
    </>
  );
}
