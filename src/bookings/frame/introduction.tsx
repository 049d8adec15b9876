import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { perUser } from '../../state/per-session.ts';
import { TextButton } from '../../ui/inputs/buttons.tsx';
import { DialogFrame, showDialog } from '../../ui/layers/dialogs.tsx';
import { dayKeyYmd } from '../../values/days.ts';
import { fetchLedgerState } from '../common/ledger-state.ts';
import css from './introduction.module.css';
import { LedgerApi } from './ledger-api.ts';

const purpose = '排单表只供你自己记录，Tavlo 不参与约拍和收付款。';

/** The introduction shows once while the app runs, even if the service did not hear that it was read. */
const introOf = perUser(() => ({ wasShown: false }));

/** On the first use of the ledger: says what it is for, and tells the service that this was read. */
export async function showBookingsIntroOnce(
  app: Pick<AppScope, 'api' | 'deps' | 'session'>,
  closed?: AbortSignal,
): Promise<void> {
  const { api, deps } = app;
  try {
    const state = await fetchLedgerState(api, dayKeyYmd(deps.clock.now()));
    const intro = introOf(app);
    if (closed?.aborted || state.isIntroSeen || intro.wasShown) return;
    intro.wasShown = true;
    await bookingsIntroDialog(state.notice || purpose, state.intro);
    await new LedgerApi(api).markIntroSeen();
  } catch (error) {
    // After a failed request the introduction shows again at the next start.
    if (!(error instanceof ApiError)) throw error;
  }
}

function bookingsIntroDialog(notice: string, intro: string): Promise<true | undefined> {
  return showDialog(
    (close) => (
      <DialogFrame
        title="排单表"
        actions={<TextButton label="我知道了" testId="bk-intro-ok" onTap={() => close()} />}
      >
        <p>{notice}</p>
        {intro && <p class={css.intro}>{intro}</p>}
      </DialogFrame>
    ),
    { testId: 'bk-intro', dismissible: 'back' },
  );
}
