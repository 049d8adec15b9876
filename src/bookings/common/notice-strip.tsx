import { useEffect } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { ArrivingContent } from '../../ui/pages/arriving-content.tsx';
import { dayKeyYmd } from '../../values/days.ts';
import { fetchLedgerState, ledgerNotice } from './ledger-state.ts';
import css from './notice-strip.module.css';

/** Says near the top of a page what the ledger is for. */
export function BookingsNoticeStrip() {
  const { api, deps } = useAppScope();
  useEffect(() => {
    fetchLedgerState(api, dayKeyYmd(deps.clock.now())).catch((error: unknown) => {
      // Without a reply the notice keeps its built-in text.
      if (!(error instanceof ApiError)) throw error;
    });
  }, [api, deps]);
  return (
    <ArrivingContent>
      <div class={css.strip}>
        <NoticeBanner message={ledgerNotice.value} />
      </div>
    </ArrivingContent>
  );
}
