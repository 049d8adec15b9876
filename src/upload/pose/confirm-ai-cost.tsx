/*
 * Fetches the estimate for an AI task, shows it in a bottom sheet and turns the user's answer into
 * permission to go on. The same signal ends the request and voids an answer that comes after the
 * page has closed. Failures also end in false, except for errors that aren't from the API, which
 * reach the caller.
 */
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { FilledButton, TextButton } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner, showSnackMessage } from '../../ui/layers/messages.tsx';
import { SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { textOrEmpty } from '../../values/json.ts';
import css from './pose.module.css';

export type PayingApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery' | 'openRoute'>;

/** Shows the cost of an AI task. True when the user agrees and has enough credits. */
export async function confirmAiCost(app: PayingApp, task: string, closed: AbortSignal): Promise<boolean> {
  try {
    const options = { query: { task }, signal: closed };
    const estimate = await app.api.requestJson('GET', '/api/app/v1/billing/ai/estimate', options);
    const isShort = estimate.short === true;
    const agrees = await showCostSheet(textOrEmpty(estimate.sentence), isShort);
    // Must compare with `false`, as a cancelled sheet gives `undefined` and should open nothing.
    // When credits are short the sheet has no button that gives true, so the task can't start from
    // here even after a top-up.
    if (agrees === false && isShort && !closed.aborted)
      app.openRoute(textOrEmpty(estimate.topup_path) || '/billing/topup');
    return agrees === true && !closed.aborted;
  } catch (error) {
    // Comes first, because closing the page can itself make the request fail, and that needs no
    // message.
    if (closed.aborted) return false;
    if (!(error instanceof ApiError)) throw error;
    // The message is shown only when the recovery reports that it hasn't dealt with the error.
    if (!(await app.handleApiErrorWithRecovery(error, { returnTo: '/billing' })))
      showSnackMessage(error.message);
    return false;
  }
}

/** False when the user wants to buy credits; `undefined` when they cancel. */
const showCostSheet = (sentence: string, isShort: boolean) =>
  showStyledBottomSheet<boolean>(
    (close) => (
      <div class={css.cost}>
        <SheetTitle text="AI 动作分析" />
        {sentence && <NoticeBanner message={sentence} />}
        {isShort ? (
          <FilledButton label="积分不足，去充值" testId="ai-cost-topup" onTap={() => close(false)} />
        ) : (
          <FilledButton label="确认并继续" testId="ai-cost-ok" onTap={() => close(true)} />
        )}
        <TextButton label="取消" testId="ai-cost-cancel" onTap={() => close()} />
      </div>
    ),
    { testId: 'ai-cost-sheet' },
  );
