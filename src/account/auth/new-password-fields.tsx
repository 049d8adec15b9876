import type { ReadonlySignal, Signal } from '@preact/signals';
import type { ScreenState } from '../../state/screen-state.ts';
import { FormSectionLabel } from '../../ui/inputs/form-rows.tsx';
import { PasswordInput } from '../../ui/inputs/text-inputs.tsx';
import css from './new-password-fields.module.css';
import { AuthHintText } from './step-pieces.tsx';

interface NewPasswordFieldsProps {
  readonly state: Pick<ScreenState, 'isFaulty'> & {
    /** The phone number or e-mail address that the password belongs to. */
    readonly signInName: string;
    readonly password: Signal<string>;
    readonly confirm: Signal<string>;
    readonly passwordScore: ReadonlySignal<number>;
  };
  readonly labels: readonly [password: string, confirm: string];
  readonly hint: string;
  readonly disabled: boolean;
  /** The start of both test ids: "-password" and "-confirm" follow it. */
  readonly testId: string;
}

/** A new password, typed twice, with how strong it is. */
export function NewPasswordFields({ state, labels, hint, disabled, testId }: NewPasswordFieldsProps) {
  return (
    <>
      {/* Hidden from users: it tells password managers which account the new password is for. */}
      <input type="text" autocomplete="username" value={state.signInName} readOnly hidden />
      <FormSectionLabel label={labels[0]} first>
        <PasswordInput
          purpose="new"
          value={state.password}
          enterKey="next"
          disabled={disabled}
          faulty={state.isFaulty(state.password)}
          testId={`${testId}-password`}
        />
      </FormSectionLabel>
      <PasswordStrengthMeter score={state.passwordScore} />
      <AuthHintText text={hint} near />
      <FormSectionLabel label={labels[1]}>
        <PasswordInput
          purpose="new"
          value={state.confirm}
          disabled={disabled}
          faulty={state.isFaulty(state.confirm)}
          testId={`${testId}-confirm`}
        />
      </FormSectionLabel>
    </>
  );
}

const strengths = ['无', '弱', '一般', '强', '很强'];

function PasswordStrengthMeter({ score }: { score: ReadonlySignal<number> }) {
  const level = score.value;
  return (
    <div
      class={css.meter}
      role="img"
      aria-label={`密码强度：${strengths[level]}`}
      data-level={level}
      data-testid="auth-meter"
    >
      {[1, 2, 3, 4].map((place) => (
        <span key={place} class={place <= level ? css.filled : undefined} />
      ))}
    </div>
  );
}
