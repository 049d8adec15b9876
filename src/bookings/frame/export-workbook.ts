/*
 * Downloads the ledger's workbook, hands it to the phone for saving and tells the user how that
 * went. Once `closed` has fired the messages stop, but a download or save under way goes on to its
 * end.
 */
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import type { ServiceAddress } from '../../platform/dependencies.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { dayKeyYmd } from '../../values/days.ts';
import { LedgerApi } from './ledger-api.ts';

const failed = '导出失败，请稍后重试。';

/** The service's address as people write it. */
const domainOf = ({ primary, alternate }: ServiceAddress) => (alternate ?? primary).host;

/**
 * Belongs to the module, not to a screen: a call from another section also returns at once,
 * without a message, while an export runs. The `finally` below must reset it, or no export could
 * start again.
 */
let isRunning = false;

/** Saves the ledger as a workbook into the phone's downloads. Nothing more is said once `closed` fired. */
export async function exportEventsSpreadsheet(
  app: Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery'>,
  closed?: AbortSignal,
): Promise<void> {
  if (isRunning) return;
  isRunning = true;
  const say = (text: string) => {
    if (!closed?.aborted) showSnackMessage(text);
  };
  const { deps } = app;
  try {
    say('正在导出…');
    const bytes = await new LedgerApi(app.api).downloadEventsExport();
    if (!bytes) return say(failed);
    // On 2026-05-01 this gives `tavlo-bookings-20260501.xlsx`.
    const name = `tavlo-bookings-${dayKeyYmd(deps.clock.now()).replaceAll('-', '')}.xlsx`;
    const outcome = await deps.systemServices.saveFile(bytes, name);
    if (outcome === 'saved') say(`已保存到“下载/Tavlo”：${name}`);
    else if (outcome === 'failed') say(failed);
    else say(`这台手机的系统版本不支持直接保存，请在电脑浏览器打开 ${domainOf(deps.service)} 下载 Excel。`);
  } catch (error) {
    // An unexpected error is both told to the user and thrown on, so that it is not lost.
    if (!(error instanceof ApiError)) {
      say(failed);
      throw error;
    }
    if (!closed?.aborted && !(await handleMiniAppApiError(app)(error))) say(error.message);
  } finally {
    isRunning = false;
  }
}
