import type { GuestAction, GuestPrompts } from '../net/guest-prompts.ts';
import type { RecoveryAction } from '../net/recovery-action.ts';
import { FilledButton, OutlinedButton, PillPrimaryButton, TextButton } from '../ui/inputs/buttons.tsx';
import { showStyledBottomSheet } from '../ui/layers/sheets.tsx';
import css from './prompts.module.css';

/** Asks a guest to sign in for what they tried. True only when they want to. */
export async function showGuestLoginSheet(prompts: GuestPrompts, action: GuestAction): Promise<boolean> {
  const title = prompts.messages[action];
  const answer = await showStyledBottomSheet<boolean>(
    (close) => (
      <div class={css.prompt}>
        <h2 class={css.title} data-testid="guest-login-title">
          {title}
        </h2>
        <PillPrimaryButton label={prompts.loginLabel} testId="guest-login-go" onTap={() => close(true)} />
        <TextButton label={prompts.laterLabel} testId="guest-login-later" onTap={() => close(false)} />
      </div>
    ),
    { testId: 'guest-login-sheet', label: title },
  );
  return answer === true;
}

/** Offers the page that deals with what a request was refused for. True only when the user goes there. */
export async function showRecoverySheet(action: RecoveryAction): Promise<boolean> {
  const answer = await showStyledBottomSheet<boolean>(
    (close) => (
      <div class={css.prompt}>
        <p class={css.message}>{action.message}</p>
        <FilledButton label={action.buttonLabel ?? '去处理'} testId="gate-go" onTap={() => close(true)} />
        <OutlinedButton label="取消" testId="gate-cancel" onTap={() => close(false)} />
      </div>
    ),
    { testId: `gate-${action.kind}`, label: action.message },
  );
  return answer === true;
}
