/*
 * Shows the step indicator and, once ProfileSetupState has loaded the choices for gender and
 * occupation, a form that writes straight into the signals of that state. The submit button calls
 * submit on the state, which closes the page through the callback given to it here. Before the
 * choices arrive, a loading step stands in place of the form.
 */
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { useGroupName } from '../../ui/inputs/field-name.ts';
import { DropDownField, FormSectionLabel } from '../../ui/inputs/form-rows.tsx';
import { AuthErrorSlot, AuthPageFrame } from '../auth/auth-pieces.tsx';
import {
  AuthPageTitle,
  AuthPrimaryButton,
  AuthTextField,
  LoadingStep,
  SignUpStepIndicator,
  StepForm,
} from '../auth/step-pieces.tsx';
import type { ProfileSetupRequirement } from './account-steps-api.ts';
import css from './profile-setup-page.module.css';
import { ProfileSetupState } from './profile-setup-state.ts';

/** Asks a new user for a name, a gender and occupations, and closes once they are saved. */
export function ProfileSetupPage({ onClose }: { onClose: (isDone?: boolean) => void }) {
  const app = useAppScope();
  // The callback also runs when the load finds that no setup is required, so true means that
  // nothing is left to fill in, not that this form was sent.
  const state = useLoadedState(() => new ProfileSetupState(app, () => onClose(true)));
  const requirement = state.requirement.value;
  // Matters for the loading step only: a text without a requirement means a failed load. Once the
  // form is there, AuthErrorSlot reports errors and the form stays.
  const error = state.errorText.value;
  return (
    <AuthPageFrame testId="profile-setup-page">
      <SignUpStepIndicator step={4} />
      <AuthErrorSlot state={state} />
      {requirement ? (
        <ProfileForm state={state} requirement={requirement} />
      ) : (
        <LoadingStep failed={error !== ''} onRetry={() => void state.load()} />
      )}
    </AuthPageFrame>
  );
}

interface ProfileFormProps {
  readonly state: ProfileSetupState;
  readonly requirement: ProfileSetupRequirement;
}

function ProfileForm({ state, requirement }: ProfileFormProps) {
  const isBusy = state.busy.value;
  // The empty string matches the placeholder option "请选择" and selects the css class for an
  // unchosen field.
  const gender = state.gender.value;
  // Passed on only while nothing is being sent; a busy form gives the drop-down no handler.
  const chooseGender = (value: string) => {
    state.gender.value = value;
  };
  // The nickname goes to its field as the signal itself. The same signal is handed to isFaulty,
  // and submit names it as the field at fault.
  return (
    <StepForm>
      <AuthPageTitle text="认识一下你" />
      <FormSectionLabel label="昵称" first>
        <AuthTextField
          value={state.nickname}
          hint="2–40 个字符"
          autocomplete="nickname"
          maxLength={40}
          disabled={isBusy}
          faulty={state.isFaulty(state.nickname)}
          testId="setup-nickname"
        />
      </FormSectionLabel>
      <FormSectionLabel label="性别">
        <div class={gender ? undefined : css.unchosen}>
          <DropDownField
            options={[['', '请选择'], ...requirement.genders]}
            value={gender}
            onSelect={isBusy ? undefined : chooseGender}
            testId="setup-gender"
          />
        </div>
      </FormSectionLabel>
      <FormSectionLabel label="身份">
        <RoleChoiceGrid state={state} requirement={requirement} />
      </FormSectionLabel>
      <AuthPrimaryButton
        label="进入 Tavlo"
        busy={isBusy}
        testId="setup-submit"
        onTap={() => void state.submit()}
      />
    </StepForm>
  );
}

function RoleChoiceGrid({ state, requirement }: ProfileFormProps) {
  // Read here and not in ProfileForm, so that a toggle redraws the grid without the rest of the
  // form. Several buttons can be pressed at once, as each one only looks for its own value in the
  // list.
  const chosen = state.occupations.value;
  const name = useGroupName();
  return (
    <fieldset class={css.roles} {...name}>
      {requirement.occupations.map(([value, label]) => (
        <button
          key={value}
          type="button"
          class={css.role}
          aria-pressed={chosen.includes(value)}
          disabled={state.busy.value}
          data-testid={`setup-role-${value}`}
          onClick={() => state.toggleOccupation(value)}
        >
          {label}
        </button>
      ))}
    </fieldset>
  );
}
