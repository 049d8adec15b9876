/*
 * Shows the sign-in form and connects it with the dialogs and pages around it. The typed text, the
 * agreement, the busy flag and the error live in SignInState; this component draws them and gives
 * the state two functions, one that asks for the agreement and one that offers an appeal. Links to
 * registration, recovery and appeal, and the way out of a refusal, all go through openAuthLink,
 * which chooses between a page of the app and a web page.
 */
import { useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import type { RecoveryAction } from '../../net/recovery-action.ts';
import { useScreenState } from '../../state/use-screen-state.ts';
import { PillPrimaryButton, TextButton, TextLinkButton, TopIconButton } from '../../ui/inputs/buttons.tsx';
import { FormSectionLabel } from '../../ui/inputs/form-rows.tsx';
import { PasswordInput } from '../../ui/inputs/text-inputs.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';
import { ErrorSlot, InlineMessageBox } from '../../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { nativeAuthPageFor } from './auth-pages.tsx';
import { AccountNameField, AgreementLinks, AuthAgreementLine, AuthPageFrame } from './auth-pieces.tsx';
import css from './sign-in-page.module.css';
import { SignInState } from './sign-in-state.ts';

interface SignInPageProps {
  /** Given when the page lies over another one. */
  readonly onClose?: () => void;
  /** Opens the service's web page where the app has none of its own. */
  readonly openAuthPage: (title: string, path: string) => void;
}

export function SignInPage({ onClose, openAuthPage }: SignInPageProps) {
  const app = useAppScope();
  // Needs two things for a page of the app: the 'account' feature is on, and nativeAuthPageFor
  // knows the path. If either is missing, the web page opens with the same title.
  const openAuthLink = (title: string, path: string) => {
    const page = app.isNativeFeatureOn('account') ? nativeAuthPageFor(path) : undefined;
    if (page) void pushPage(page, { label: title });
    else openAuthPage(title, path);
  };
  // Called by the state after a refusal that restricts the account. The message, the button label
  // and the path come from the action; the path is opened only when the user confirms, and by the
  // same route as the appeal link further down.
  const offerAppeal = async ({ message, buttonLabel = '', target = '' }: RecoveryAction) => {
    const goes = await showConfirmDialog({
      message,
      confirmLabel: buttonLabel,
      testId: 'gate-restricted',
      confirmTestId: 'gate-go',
    });
    if (goes) openAuthLink('申诉', target);
  };
  // The state gets its sheet and its dialog as plain functions, which is why the tests can run it
  // without any page.
  const state = useScreenState(() => new SignInState(app, showLoginAgreementSheet, offerAppeal));
  // Undefined until the config is there, and the two uses below treat that differently: login must
  // be exactly false for the notice to appear, whereas the guest link needs guest_browse to be
  // set. A missing config thus shows neither.
  const features = app.config.value?.features;
  const isBusy = state.busy.value;
  // Wraps nothing but the submit button, since submit takes the first button it finds inside.
  // Another button placed before it would get the focus instead.
  const main = useRef<HTMLDivElement>(null);
  // Shared by the button and the password field, so that sending from the keyboard moves the focus
  // in the same way as a tap. The focus moves before the request starts, while the button is
  // certain to be there.
  const submit = () => {
    // Hides the on-screen keyboard. With a real keyboard, the user goes on from this button after a refusal.
    main.current!.querySelector('button')!.focus({ preventScroll: true });
    void state.submit();
  };
  // Stays undefined without onClose, so there is no close button on a page with nothing beneath
  // it. The guest link is tied to the opposite case: it needs onClose to be absent.
  const close = onClose && (
    <div class={css.close}>
      <TopIconButton icon={icons.close} label="关闭" testId="login-back" onTap={onClose} />
    </div>
  );
  return (
    <AuthPageFrame testId="login-page" above={close}>
      <form onSubmit={(event) => event.preventDefault()}>
        <div class={css.tabs}>
          <h1 class={css.title}>
            登录<span class="for-readers"> Tavlo</span>
          </h1>
          <button
            type="button"
            class={css.otherTab}
            data-testid="login-tab-register"
            onClick={() => openAuthLink('注册', '/register')}
          >
            注册
          </button>
        </div>
        {features?.login === false && (
          <div class={css.message}>
            <InlineMessageBox neutral message="App 登录暂未开放，请稍后再试。" />
          </div>
        )}
        {/* `busy` keeps the slot's height when the message goes: the fields must not move while somebody
            types. */}
        <ErrorSlot message={state.errorText.value} busy testId="login-notice" />
        <FormSectionLabel label="手机号 / 邮箱" first>
          <AccountNameField
            account={state.account}
            dialCode={state.dialCode}
            hint="手机号或邮箱"
            disabled={isBusy}
            faulty={state.isFaulty(state.account)}
            testId="login"
          />
        </FormSectionLabel>
        <FormSectionLabel label="密码">
          <PasswordInput
            purpose="current"
            value={state.password}
            hint="输入密码"
            disabled={isBusy}
            faulty={state.isFaulty(state.password)}
            testId="login-password"
            eyeTestId="login-eye"
            onSubmit={submit}
          />
        </FormSectionLabel>
        <div class={css.forgot}>
          <TextLinkButton
            label="忘记密码？"
            testId="login-forgot"
            onTap={() => openAuthLink('找回密码', '/recover')}
          />
        </div>
        <div ref={main} class={css.submit}>
          <PillPrimaryButton label="登录" busy={isBusy} testId="login-submit" onTap={submit} />
        </div>
        <AuthAgreementLine
          agreed={state.agreed}
          onChange={isBusy ? undefined : (agreed) => (state.agreed.value = agreed)}
          testId="login-agree"
        />
        <p class={css.register}>
          还没有账号？
          <TextLinkButton
            label="注册"
            weight={800}
            testId="login-register"
            onTap={() => openAuthLink('注册', '/register')}
          />
        </p>
        <p class={css.further}>
          账号被停用？
          <TextLinkButton
            label="申诉"
            weight={800}
            testId="login-appeal"
            onTap={() => openAuthLink('申诉', '/appeal')}
          />
        </p>
        {!onClose && features?.guest_browse && (
          <p class={css.further}>
            <TextLinkButton
              label="以游客身份浏览"
              weight={800}
              testId="login-guest"
              onTap={() => app.browseAsGuest()}
            />
          </p>
        )}
      </form>
    </AuthPageFrame>
  );
}

/** True only when the user agrees in the sheet. */
async function showLoginAgreementSheet(): Promise<boolean> {
  // The sheet can end in three ways: the first button closes it with true, the second with false,
  // and a sheet dismissed in another way need not give a boolean at all.
  const agreed = await showStyledBottomSheet<boolean>(
    (close) => (
      <div class={css.sheet}>
        <h2 class={css.sheetTitle}>请阅读并同意以下协议</h2>
        <p class={css.sheetText}>
          登录即表示你已阅读并同意
          <AgreementLinks />。
        </p>
        <PillPrimaryButton label="同意并登录" testId="login-agree-continue" onTap={() => close(true)} />
        <TextButton label="取消" testId="login-agree-cancel" onTap={() => close(false)} />
      </div>
    ),
    { testId: 'login-agree-sheet', label: '请阅读并同意以下协议' },
  );
  // Comparing with true turns everything but the explicit consent into a no, so the state does not
  // go on signing in.
  return agreed === true;
}
