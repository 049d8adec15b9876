import type { ReadonlySignal, Signal } from '@preact/signals';
import { useEffect, useRef } from 'preact/hooks';
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { VerificationCodeInput } from '../../ui/inputs/text-inputs.tsx';
import css from './code-step.module.css';
import { AuthPrimaryButton, StepForm } from './step-pieces.tsx';

interface CodeFormProps {
  readonly code: Signal<string>;
  readonly busy: boolean;
  readonly faulty?: boolean;
  readonly onVerify: () => void;
  readonly testId: string;
  /** Without it there is no link to send the code again. */
  readonly resend?: { readonly secondsLeft: ReadonlySignal<number>; readonly onTap: () => void };
}

/** The six boxes for the code, focused whenever no request runs, and the button that checks it. */
export function CodeForm({ code, busy, faulty, onVerify, testId, resend }: CodeFormProps) {
  const box = useRef<HTMLDivElement>(null);
  const inputOf = () => box.current!.querySelector('input')!;
  const verify = () => {
    // The second tap of a double tap on "发送验证码" lands here, and an empty code would count as a wrong one.
    if (code.peek() === '') inputOf().focus({ preventScroll: true });
    else onVerify();
  };
  useEffect(() => {
    if (busy) return;
    const input = inputOf();
    input.focus({ preventScroll: true });
    // After a refusal the first digit typed begins a new code.
    input.select();
  }, [busy]);
  return (
    <StepForm>
      <div ref={box}>
        <VerificationCodeInput value={code} disabled={busy} faulty={faulty} />
      </div>
      {resend && (
        <ResendCodeRow secondsLeft={resend.secondsLeft} onResend={busy ? undefined : resend.onTap} />
      )}
      <AuthPrimaryButton label="验证" busy={busy} testId={testId} onTap={verify} />
    </StepForm>
  );
}

interface ResendCodeRowProps {
  readonly secondsLeft: ReadonlySignal<number>;
  readonly onResend?: () => void;
}

/** A component of its own, so that the countdown redraws only this row each second. */
function ResendCodeRow({ secondsLeft, onResend }: ResendCodeRowProps) {
  const left = secondsLeft.value;
  return (
    <div class={css.resend}>
      <span class={css.rule}>10 分钟内有效，最多可输错 5 次</span>
      {left < 1 ? (
        <TextLinkButton label="重新发送" testId="auth-resend" onTap={onResend} />
      ) : (
        <span class={css.wait} data-testid="auth-resend-wait">
          {left} 秒后可重新发送
        </span>
      )}
    </div>
  );
}
