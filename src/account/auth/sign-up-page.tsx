/*
 * Draws sign-up in three steps: address, code, password. One SignUpState holds what is typed, the
 * current step, the error and whether a request is running. The views read its signals and hand
 * taps to its methods; those methods move the step, and the page then draws the next view. Until
 * the config has loaded, a spinner or a retry button stands in place of the steps. The views keep
 * no state of their own, so an address typed on the first step is still there after a return from
 * a later one.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { FormSectionLabel } from '../../ui/inputs/form-rows.tsx';
import { useUnsavedInput } from '../../ui/layers/dialogs.tsx';
import type { SignUpConfig } from './auth-api.ts';
import { AuthAgreementLine, AuthCheckRow, AuthErrorSlot, AuthPageFrame } from './auth-pieces.tsx';
import { CodeForm } from './code-step.tsx';
import { NewPasswordFields } from './new-password-fields.tsx';
import { longestPassword, shortestPassword } from './password-length.ts';
import { type SignUpMethod, SignUpState, type SignUpStep } from './sign-up-state.ts';
import {
  AuthHintText,
  AuthOrDivider,
  AuthPageTitle,
  AuthPrimaryButton,
  AuthPromptLink,
  AuthStatusLine,
  AuthTextField,
  AuthTextLink,
  LoadingStep,
  PhoneNumberField,
  SignUpStepIndicator,
  StepForm,
} from './step-pieces.tsx';

/**
 * The indicator has four places and the last is the profile, so this page ends at 3; `verify`
 * gives 2 and fills two of the four. A new member of SignUpStep needs a number here, or the record
 * no longer compiles.
 */
const stepNumbers: Readonly<Record<SignUpStep, 1 | 2 | 3>> = { start: 1, verify: 2, password: 3 };

/** A new account by e-mail or phone number. The app leaves the page by itself once it is created. */
export function SignUpPage({ onClose }: { onClose: () => void }) {
  const app = useAppScope();
  const state = useLoadedState(() => new SignUpState(app));
  // Yields undefined on the first step, even when an address is typed there, and an object from
  // the code step on, when a flow is already under way.
  useUnsavedInput(() => (state.step.value === 'start' ? undefined : {}));
  const config = state.config.value;
  const step = state.step.value;
  // Also tells a failed load from a running one: without a config, an empty text shows the spinner
  // and a filled one the retry button.
  const error = state.errorText.value;
  return (
    <AuthPageFrame testId="register-page" onBack={onClose} step={step}>
      <SignUpStepIndicator step={stepNumbers[step]} />
      <AuthErrorSlot state={state} />
      {config ? (
        <StepView state={state} config={config} />
      ) : (
        <LoadingStep failed={error !== ''} onRetry={() => void state.load()} />
      )}
      <AuthPromptLink onTap={onClose} />
    </AuthPageFrame>
  );
}

/**
 * The config is required, not optional, because SignUpPage draws StepView after it has loaded; the
 * steps need not check for it.
 */
interface StepProps {
  readonly state: SignUpState;
  readonly config: SignUpConfig;
}

function StepView(props: StepProps) {
  switch (props.state.step.value) {
    case 'start':
      return <StartStep {...props} />;
    case 'verify':
      return <VerifyStep state={props.state} />;
    case 'password':
      return <PasswordStep {...props} />;
  }
}

/**
 * Each method has a StepForm of its own, so the keyboard's action key presses the button that
 * belongs to the field being typed in. With both enabled, a divider takes the place of the phone
 * form's title; with phone alone, that form gets the title and its label counts as the first.
 */
function StartStep({ state, config }: StepProps) {
  const { emailEnabled, phoneEnabled, dialCodes } = config;
  const isBusy = state.busy.value;
  // With neither method enabled there is no field and no button, just this title; the page's link
  // back to sign-in stays below it.
  if (!emailEnabled && !phoneEnabled) return <AuthPageTitle text="注册暂未开放" />;
  return (
    <>
      {emailEnabled && (
        <StepForm>
          <AuthPageTitle text="通过邮箱注册" />
          <FormSectionLabel label="邮箱地址" first>
            <AuthTextField
              value={state.email}
              hint="name@example.com"
              keyboard="email"
              autocomplete="email"
              maxLength={254}
              disabled={isBusy}
              faulty={state.isFaulty(state.email)}
              testId="register-email"
            />
          </FormSectionLabel>
          <SendCode state={state} method="email" label="发送验证码" />
        </StepForm>
      )}
      {phoneEnabled && (
        <StepForm>
          {emailEnabled ? <AuthOrDivider /> : <AuthPageTitle text="通过手机号注册" />}
          <FormSectionLabel label="手机号" first={!emailEnabled}>
            <PhoneNumberField
              phone={state.phone}
              dialCode={state.dialCode}
              codes={dialCodes}
              hint="手机号"
              disabled={isBusy}
              faulty={state.isFaulty(state.phone)}
              testId="register-phone"
              dialTestId="register-dial"
            />
          </FormSectionLabel>
          <SendCode state={state} method="phone" label="发送短信验证码" />
        </StepForm>
      )}
    </>
  );
}

/** The box to agree to the terms, and the button that asks for a code. */
function SendCode({ state, method, label }: { state: SignUpState; method: SignUpMethod; label: string }) {
  const isBusy = state.busy.value;
  // The e-mail and phone boxes are separate signals: ticking one leaves the other as it was, and
  // sendCode reads the one for its own method.
  const agreed = state.agreed[method];
  const agree = (value: boolean) => {
    agreed.value = value;
  };
  // A running request disables the boxes and buttons of both forms, but the busy look goes to the
  // form it was sent from. While a phone code is requested, the e-mail button is disabled without
  // looking busy.
  return (
    <>
      <AuthAgreementLine
        agreed={agreed}
        onChange={isBusy ? undefined : agree}
        testId={`register-${method}-agree`}
      />
      <AuthPrimaryButton
        label={label}
        busy={isBusy && state.method.value === method}
        onTap={isBusy ? undefined : () => void state.sendCode(method)}
        testId={`register-${method}-send`}
      />
    </>
  );
}

function VerifyStep({ state }: { state: SignUpState }) {
  const isBusy = state.busy.value;
  // Set by the last sendCode, so the wording and the resend below follow the way the code really
  // went out, not which forms the config allows.
  const method = state.method.value;
  const byPhone = method === 'phone';
  return (
    <>
      <AuthPageTitle text={byPhone ? '输入短信验证码' : '输入验证码'} />
      <AuthStatusLine
        before="若 "
        value={state.target.value}
        after={byPhone ? ' 可以注册，验证码短信已发送。' : ' 可以注册，验证码邮件已发送。'}
      />
      <CodeForm
        code={state.code}
        busy={isBusy}
        faulty={state.isFaulty(state.code)}
        onVerify={() => void state.verifyCode()}
        testId="register-verify"
        resend={{
          secondsLeft: state.countdown.secondsLeft,
          // `true` sends the current flow token along, so the service can continue this flow. The
          // agreement is read again from the box of the first step, which is not drawn here but
          // keeps its value.
          onTap: () => void state.sendCode(method, true),
        }}
      />
      <AuthTextLink
        label={byPhone ? '换号码' : '换邮箱'}
        testId="register-restart"
        onTap={() => void state.restart()}
      />
      <AuthHintText
        text={
          byPhone
            ? '海外号码的短信可能晚一两分钟到；重新发送至少间隔 60 秒。'
            : '没收到邮件请检查垃圾邮件文件夹；重新发送至少间隔 60 秒。'
        }
      />
    </>
  );
}

function PasswordStep({ state, config }: StepProps) {
  // complete() copies the consents before its request starts. Locking the fields and boxes
  // meanwhile keeps what is shown equal to what was sent.
  const isBusy = state.busy.value;
  return (
    <StepForm>
      <AuthPageTitle text="设置登录密码" />
      <AuthStatusLine before="已验证 " value={state.target.value} />
      <NewPasswordFields
        state={state}
        labels={['密码', '确认密码']}
        hint={`密码 ${shortestPassword.whenNewOrForgotten}–${longestPassword} 位，首尾不能有空格。`}
        disabled={isBusy}
        testId="register"
      />
      <AuthCheckRow
        value={state.isOfAge.value}
        onChange={isBusy ? undefined : (value) => (state.isOfAge.value = value)}
        name={config.ageLabel}
        testId="register-age"
      >
        {config.ageLabel}
      </AuthCheckRow>
      <AuthCheckRow
        value={state.allowsTraining.value}
        onChange={isBusy ? undefined : (value) => (state.allowsTraining.value = value)}
        name={config.trainingLabel}
        testId="register-training"
      >
        {config.trainingLabel}
      </AuthCheckRow>
      {config.trainingHint && <AuthHintText text={config.trainingHint} near />}
      <AuthPrimaryButton
        label="创建账号"
        busy={isBusy}
        testId="register-create"
        onTap={() => void state.complete()}
      />
    </StepForm>
  );
}
