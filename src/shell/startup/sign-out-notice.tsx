import { BlockButton } from '../../ui/inputs/buttons.tsx';
import { DialogCard, showDialog } from '../../ui/layers/dialogs.tsx';
import css from './sign-out-notice.module.css';

/** Why the session has ended; it must be read before anything else. */
export async function showSignOutNotice(text: string): Promise<void> {
  await showDialog(
    (close) => (
      <DialogCard
        title="下线通知"
        mainButton={<BlockButton label="知道了" testId="session-notice-ok" onTap={() => close()} />}
      >
        <p class={css.text}>{text}</p>
      </DialogCard>
    ),
    { testId: 'session-notice', dismissible: false },
  );
}
