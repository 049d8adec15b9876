/*
 * Binds a phone number or an email address in two steps on one page: a first tap on the action
 * button sends a code to the new address, and the next one verifies it. ContactBindingState holds
 * the entries and the step reached, and closes the page through the callback given to it. An
 * address that is already verified turns binding into replacing, which also asks for the password.
 * If binding is not open, a notice takes the place of the form and the button is left out.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { digitsIn } from '../../ui/inputs/characters.ts';
import { DropDownField, LabeledTextField } from '../../ui/inputs/form-rows.tsx';
import { InlineMessageBox, NoticeBanner } from '../../ui/layers/messages.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { AuthErrorSlot } from '../auth/auth-pieces.tsx';
import { ContactBindingState } from './contact-binding-state.ts';
import { SecurityPageFrame } from './security-page-frame.tsx';
import css from './security-pages.module.css';
import type { ContactKind } from './security-records.ts';

interface ContactBindingProps {
  readonly kind: ContactKind;
  /** Why the user is asked to bind one. */
  readonly lead?: string;
  /** True once the new address is bound. */
  readonly onClose: (result?: boolean) => void;
}

const names = { phone: '手机号', email: '邮箱' };

export function ContactBindingPage({ kind, lead, onClose }: ContactBindingProps) {
  const app = useAppScope();
  // Only this path closes with true; the back button calls onClose without a result.
  const state = useLoadedState(() => new ContactBindingState(app, kind, () => onClose(true)));
  const isBusy = state.busy.value;
  const isCodeSent = state.isCodeSent.value;
  const entry = state.entry.value;
  // An entry that exists but is not verified counts as unbound: the title says "绑定" instead of
  // "更换", and no password is asked for. With no entry the title is just the name of the kind.
  const isBound = entry?.verified === true;
  // One button serves both steps, and isCodeSent decides which one a tap runs.
  const act = () => void (isCodeSent ? state.verify() : state.sendCode());
  // An empty code would count as a wrong one, and the second tap of a double tap lands here.
  const lacksCode = isCodeSent && digitsIn(state.code.value) === '';
  // The load must be done as well, so that the button doesn't appear before the form it acts on.
  const isOpen = state.isLoaded.value && state.isBindable.value;
  return (
    <SecurityPageFrame
      title={`${entry ? (isBound ? '更换' : '绑定') : ''}${names[kind]}`}
      onBack={() => onClose()}
      testId={`contact-page-${kind}`}
      action={
        isOpen
          ? {
              label: isBusy ? '请稍候…' : isCodeSent ? '验证并绑定' : '发送验证码',
              onTap: isBusy || lacksCode ? undefined : act,
              testId: 'contact-submit',
            }
          : undefined
      }
    >
      {state.isLoaded.value ? (
        <>
          {lead && <NoticeBanner message={lead} />}
          {isBound && (
            <p class={css.strong} data-testid="contact-current">
              当前{names[kind]}：{entry.masked}
            </p>
          )}
          {entry?.foreign && (
            <NoticeBanner message="当前绑定的是境外号码，在本站发布内容前需要换成中国大陆手机号。" />
          )}
          {isOpen ? (
            <BindingForm state={state} />
          ) : (
            <InlineMessageBox neutral message={`${names[kind]}绑定暂未开放，请稍后再试。`} />
          )}
          {entry || !state.errorText.value ? (
            <AuthErrorSlot state={state} testId="contact-error" />
          ) : (
            <div data-testid="contact-error">
              <LoadErrorView message={state.errorText.value} onRetry={() => void state.load()} />
            </div>
          )}
        </>
      ) : (
        <LoadErrorView />
      )}
    </SecurityPageFrame>
  );
}

/**
 * Callers put their own plus sign in front, so "+86" and "86" both come out as "+86".
 */
const bare = (dial: string) => dial.replaceAll('+', '');

function BindingForm({ state }: { state: ContactBindingState }) {
  const isBusy = state.busy.value;
  const isCodeSent = state.isCodeSent.value;
  // Decides on the label with "新" and on the password field, by the same test as the page uses for
  // its title.
  const isBound = state.entry.value?.verified === true;
  const isPhone = state.kind === 'phone';
  const dialCodes = state.dialCodes.value;
  // With a single dial code there is nothing to choose, so the drop-down is left out and the hint
  // of the field shows the code instead, such as "+86 手机号". An email address gets neither.
  const hasChoice = isPhone && dialCodes.length > 1;
  // Given to the drop-down only before a code is sent and while nothing runs: from then on the
  // country stays as it was when the code was requested.
  const selectDialCode = (dial: string) => {
    state.dialCode.value = dial;
  };
  return (
    <>
      {hasChoice && (
        <DropDownField
          label="国家或地区"
          options={dialCodes.map(({ dial, name }) => [dial, `${name} +${bare(dial)}`] as const)}
          value={state.dialCode.value}
          onSelect={isCodeSent || isBusy ? undefined : selectDialCode}
          testId="contact-dial"
        />
      )}
      <LabeledTextField
        label={`${isBound ? '新' : ''}${names[state.kind]}`}
        value={state.target}
        keyboard={state.kind}
        autocomplete={isPhone ? 'tel-national' : 'email'}
        hint={isPhone && !hasChoice ? `+${bare(state.dialCode.value)} 手机号` : undefined}
        disabled={isBusy}
        faulty={state.isFaulty(state.target)}
        testId="contact-target"
      />
      {isBound && (
        <LabeledTextField
          label="当前登录密码"
          value={state.password}
          obscured
          autocomplete="current-password"
          disabled={isBusy}
          testId="contact-password"
        />
      )}
      {isCodeSent && (
        <>
          <LabeledTextField
            label="验证码"
            value={state.code}
            keyboard="whole"
            autocomplete="one-time-code"
            disabled={isBusy}
            faulty={state.isFaulty(state.code)}
            testId="contact-code"
          />
          <ResendButton state={state} />
        </>
      )}
    </>
  );
}

/** A component of its own, so that the countdown redraws only this button each second. */
function ResendButton({ state }: { state: ContactBindingState }) {
  // This is the read that subscribes the button to the countdown; the same read in BindingForm
  // would redraw every field each second.
  const left = state.secondsLeft.value;
  // Sending again goes through the same sendCode as the first time, so it needs a target that is
  // not blank, besides a finished countdown and no running request. At 42 seconds left the label
  // is "42 秒后可重新发送" and a tap does nothing.
  const canSend = left === 0 && !state.busy.value && state.target.value.trim() !== '';
  return (
    <div>
      <TextLinkButton
        label={left === 0 ? '重新发送验证码' : `${left} 秒后可重新发送`}
        testId="contact-resend"
        onTap={canSend ? () => void state.sendCode() : undefined}
      />
    </div>
  );
}
