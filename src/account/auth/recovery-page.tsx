/*
 * Walks somebody who has lost a password through one of three ways: a code by phone, a code by
 * mail, or a request to people. One RecoveryState holds the current step, the typed text and the
 * busy flag; RecoveryPage loads its config first and then shows the view that StepView picks for
 * the step. The step views keep no state of their own: they hand the signals to the input fields
 * and call the state's methods, and a changed step signal brings up the next view. Both code
 * channels share the verify and reset steps, while the manual way goes straight to its closing
 * page.
 */
import type { ComponentChildren } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { FormSectionLabel } from '../../ui/inputs/form-rows.tsx';
import { MultilineInputField } from '../../ui/inputs/text-inputs.tsx';
import { useUnsavedInput } from '../../ui/layers/dialogs.tsx';
import type { IconCommands } from '../../ui/look/icons.tsx';
import type { RecoveryConfig } from './auth-api.ts';
import { AuthErrorSlot, AuthPageFrame } from './auth-pieces.tsx';
import { CodeForm } from './code-step.tsx';
import { NewPasswordFields } from './new-password-fields.tsx';
import { longestPassword, shortestPassword } from './password-length.ts';
import css from './recovery-page.module.css';
import { RecoveryState } from './recovery-state.ts';
import {
  AuthHintText,
  AuthPageTitle,
  AuthPrimaryButton,
  AuthStatusLine,
  AuthTextField,
  AuthTextLink,
  IconActionTile,
  IconBadge,
  LoadingStep,
  PhoneNumberField,
  StepForm,
} from './step-pieces.tsx';

const phoneIcon = ['r:7,2,10,20,2', 'p:M11 18h2'];
const envelopeIcon = ['r:3,5,18,14,2', 'p:m3 7 9 6 9-6'];
const personIcon = ['c:12,8,4', 'p:M4 21a8 8 0 0 1 16 0'];

/** Back into an account whose password is lost. The app leaves the page by itself once that worked. */
export function RecoveryPage({ onClose }: { onClose: () => void }) {
  const app = useAppScope();
  const state = useLoadedState(() => new RecoveryState(app));
  // Yields undefined on the first and the last step and an object on verify, reset and manual. A
  // phone number typed on the choose step therefore does not count as unsaved input, but a
  // half-finished code, password or request does. A new step falls under the second group unless
  // it is listed here.
  useUnsavedInput(() => (['choose', 'done'].includes(state.step.value) ? undefined : {}));
  // Reading the signals during render subscribes the page to them, so it draws again when the
  // config arrives or the error changes. Without a config, the error decides between a running and
  // a failed load, and the retry calls load on the same state.
  const config = state.config.value;
  const error = state.errorText.value;
  return (
    <AuthPageFrame testId="recover-page" onBack={onClose} step={state.step.value}>
      <AuthErrorSlot state={state} />
      {config ? (
        <StepView state={state} config={config} onClose={onClose} />
      ) : (
        <LoadingStep failed={error !== ''} onRetry={() => void state.load()} />
      )}
    </AuthPageFrame>
  );
}

interface StepProps {
  readonly state: RecoveryState;
  /**
   * Already checked by RecoveryPage, so no step has to deal with a config that has yet to load.
   */
  readonly config: RecoveryConfig;
}

/**
 * Takes onClose out of the props so that the rest is exactly StepProps and can be spread into the
 * steps that need the config. The closing page is the one step that uses onClose itself.
 */
function StepView({ onClose, ...props }: StepProps & { onClose: () => void }) {
  // Names each member of RecoveryStep and has no default. A step added to that type needs a case
  // here, or the page would stay empty under its frame.
  switch (props.state.step.value) {
    case 'choose':
      return <ChooseStep {...props} />;
    case 'verify':
      return <VerifyStep state={props.state} />;
    case 'reset':
      return <ResetStep state={props.state} />;
    case 'manual':
      return <ManualStep {...props} />;
    case 'done':
      // Reached from submitManual. A successful password reset does not pass through here, because
      // the app then leaves the page by itself.
      return (
        <>
          <AuthPageTitle text="申请已提交" />
          <AuthPrimaryButton label="返回登录" testId="recover-done" onTap={onClose} />
        </>
      );
  }
}

/**
 * Shows a card for each channel the config switches on. With both smsEnabled and mailEnabled
 * false, the manual way is still offered, so the step is never a dead end.
 */
function ChooseStep({ state, config }: StepProps) {
  // One busy flag blocks both send buttons, and the method decides which of them shows it. While a
  // mail code is being sent, busy is true and method is 'email': the mail button shows the
  // progress, the phone button looks idle, and neither has a tap handler.
  const isBusy = state.busy.value;
  const method = state.method.value;
  return (
    <>
      <AuthPageTitle text="找回密码" />
      {config.smsEnabled && (
        <RecoveryChannelCard icon={phoneIcon} colour="#7349d8" title="手机验证码">
          <PhoneNumberField
            phone={state.phone}
            dialCode={state.dialCode}
            codes={config.dialCodes}
            label="账号绑定的手机号"
            hint="账号绑定的手机号"
            disabled={isBusy}
            faulty={state.isFaulty(state.phone)}
            testId="recover-phone"
            dialTestId="recover-dial"
          />
          <AuthPrimaryButton
            label="发送短信验证码"
            inCard
            busy={isBusy && method === 'phone'}
            onTap={isBusy ? undefined : () => void state.sendCode('phone')}
            testId="recover-sms-send"
          />
        </RecoveryChannelCard>
      )}
      {config.mailEnabled && (
        <RecoveryChannelCard icon={envelopeIcon} colour="#3b82df" title="邮箱验证码">
          <AuthTextField
            value={state.email}
            label="账号绑定的邮箱"
            hint="账号绑定的邮箱"
            keyboard="email"
            autocomplete="email"
            maxLength={254}
            disabled={isBusy}
            faulty={state.isFaulty(state.email)}
            testId="recover-email"
          />
          <AuthPrimaryButton
            label="发送邮件验证码"
            inCard
            busy={isBusy && method === 'email'}
            onTap={isBusy ? undefined : () => void state.sendCode('email')}
            testId="recover-mail-send"
          />
        </RecoveryChannelCard>
      )}
      <div class={css.manual}>
        <IconActionTile
          icon={personIcon}
          colour="#ea6532"
          title="人工找回"
          testId="recover-manual"
          onTap={() => state.openManual()}
        />
      </div>
    </>
  );
}

interface ChannelCardProps {
  readonly icon: IconCommands;
  readonly colour: string;
  readonly title: string;
  readonly children: ComponentChildren;
}

/**
 * Puts a StepForm around each channel's own field and button instead of one around the whole step,
 * so the phone number and the mail address belong to separate forms.
 */
function RecoveryChannelCard({ icon, colour, title, children }: ChannelCardProps) {
  return (
    <section class={css.card}>
      <h2 class={css.cardTitle}>
        <IconBadge icon={icon} colour={colour} small />
        {title}
      </h2>
      <StepForm>{children}</StepForm>
    </section>
  );
}

/**
 * The status line says that a code was sent if the address belongs to an account. Keep that
 * condition in the wording: the page does not claim that the account exists. The link back stays
 * usable while a code is being checked, which verifyCode allows for by looking at the step again
 * once its answer is in.
 */
function VerifyStep({ state }: { state: RecoveryState }) {
  return (
    <>
      <AuthPageTitle text="输入验证码" />
      <AuthStatusLine before="若 " value={state.target.value} after=" 对应已注册账号，验证码已发送。" />
      <CodeForm
        code={state.code}
        busy={state.busy.value}
        faulty={state.isFaulty(state.code)}
        onVerify={() => void state.verifyCode()}
        testId="recover-verify"
      />
      <AuthTextLink label="换一种方式" testId="recover-restart" onTap={() => state.backToChoose()} />
      <AuthHintText text="验证码 10 分钟内有效，最多可输错 5 次；重新发送至少间隔 60 秒。" />
    </>
  );
}

/**
 * Comes after a verified code, whose flow token the state still holds for resetPassword. The hint
 * is built from the shared limits and reads 12–128 here, so a change in password-length.ts shows
 * up without touching this text.
 */
function ResetStep({ state }: { state: RecoveryState }) {
  const isBusy = state.busy.value;
  return (
    <StepForm>
      <AuthPageTitle text="设置新密码" />
      <AuthStatusLine before="已验证 " value={state.target.value} />
      <NewPasswordFields
        state={state}
        labels={['新密码', '确认新密码']}
        hint={`密码 ${shortestPassword.whenNewOrForgotten}–${longestPassword} 位。`}
        disabled={isBusy}
        testId="recover"
      />
      <AuthPrimaryButton
        label="保存并登录"
        busy={isBusy}
        testId="recover-reset"
        onTap={() => void state.resetPassword()}
      />
    </StepForm>
  );
}

/**
 * Edits the signals in state.manual, not the phone and email of the choose step, so what was typed
 * there does not appear here. No field is marked faulty, and the state sends empty ones as they
 * are. While the request runs, the fields are disabled but the link back is not.
 */
function ManualStep({ state, config }: StepProps) {
  // Taking the group out of the state is harmless to updates, because its members are signals and
  // the object itself is never replaced.
  const { manual } = state;
  const isBusy = state.busy.value;
  return (
    <StepForm>
      <AuthPageTitle text="人工找回" />
      <FormSectionLabel label="账号绑定的手机号" first>
        <PhoneNumberField
          phone={manual.phone}
          dialCode={manual.dialCode}
          codes={config.dialCodes}
          hint="非必选"
          disabled={isBusy}
          testId="manual-phone"
          dialTestId="manual-dial"
        />
      </FormSectionLabel>
      <FormSectionLabel label="账号绑定的邮箱">
        <AuthTextField
          value={manual.email}
          hint="非必选"
          keyboard="email"
          maxLength={254}
          disabled={isBusy}
          testId="manual-email"
        />
      </FormSectionLabel>
      <FormSectionLabel label="现在能联系到你的方式">
        <AuthTextField
          value={manual.contact}
          hint="新手机号、邮箱或 QQ"
          maxLength={200}
          disabled={isBusy}
          testId="manual-contact"
        />
      </FormSectionLabel>
      <FormSectionLabel label="补充说明">
        <MultilineInputField
          value={manual.note}
          hint="选填，比如账号昵称、上传过的作品、注册大概时间"
          lines={4}
          maxLength={2000}
          disabled={isBusy}
          testId="manual-note"
        />
      </FormSectionLabel>
      <AuthPrimaryButton
        label="提交申请"
        busy={isBusy}
        testId="manual-submit"
        onTap={() => void state.submitManual()}
      />
      <AuthTextLink label="换一种方式" testId="manual-back" onTap={() => state.backToChoose()} />
    </StepForm>
  );
}
