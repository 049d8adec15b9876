/*
 * Empties the ledger in two dialogs and one request. The first dialog offers an export, a way out
 * or the next step; the second goes on only once the word was typed. A success is told to the
 * ledger's listeners and shown with its counts, a failure is shown as a message. The screen may go
 * away during any of these waits, so `isShown` is asked again before the next dialog or message.
 */
import { useState } from 'preact/hooks';
import type { AppScope } from '../../app-scope.ts';
import { ApiError } from '../../net/api-error.ts';
import { handleMiniAppApiError } from '../../state/screen-recovery.ts';
import type { ScreenState } from '../../state/screen-state.ts';
import { TextButton } from '../../ui/inputs/buttons.tsx';
import { AppTextInput } from '../../ui/inputs/text-inputs.tsx';
import { DialogFrame, showDialog } from '../../ui/layers/dialogs.tsx';
import { NoticeBanner, showSnackMessage } from '../../ui/layers/messages.tsx';
import { tellLedgerChanged } from '../common/ledger-news.ts';
import { sendChange } from '../common/send-change.ts';
import css from './clear-all.module.css';
import { exportEventsSpreadsheet } from './export-workbook.ts';
import { LedgerApi } from './ledger-api.ts';

/**
 * Serves as the hint and as the text to match. What is sent as confirmation equals it, since
 * nothing else gets past `TypeToClear`.
 */
const word = '清空';

/** Empties the ledger after two questions; true when the service has done it. */
export async function clearAllBookingsFlow(
  app: Pick<AppScope, 'api' | 'deps' | 'handleApiErrorWithRecovery'>,
  screen: ScreenState,
): Promise<boolean> {
  const answer = await askWhetherToClear();
  if (!screen.isShown) return false;
  // The export ends the flow: `xlsx` is not `next`, so the line below returns false and the user
  // has to start the clearing anew.
  if (answer === 'xlsx') await exportEventsSpreadsheet(app, screen.closed);
  if (answer !== 'next') return false;

  const typed = await showDialog<string>((close) => <TypeToClear close={close} />, {
    testId: 'bk-clear-confirm',
  });
  if (!typed || !screen.isShown) return false;
  try {
    const cleared = await sendChange(screen, app.api, () => new LedgerApi(app.api).clearAllBookings(typed));
    // Told before `isShown` is asked, because other pages have to learn of the change even when
    // this screen is gone.
    tellLedgerChanged();
    if (screen.isShown) {
      const { events, orders, expenses } = cleared;
      showSnackMessage(`已清空：${events} 场漫展、${orders} 单、${expenses} 条支出`);
    }
    return true;
  } catch (error) {
    if (!(error instanceof ApiError)) throw error;
    // The recovery is not started for a screen that is gone. When it returns true it has dealt
    // with the error, and the message is not shown on top.
    if (screen.isShown && !(await handleMiniAppApiError(app)(error))) showSnackMessage(error.message);
    return false;
  }
}

/**
 * Cancelling gives undefined, which the flow treats like any answer other than `next`.
 */
function askWhetherToClear(): Promise<'xlsx' | 'next' | undefined> {
  return showDialog(
    (close) => (
      <DialogFrame
        title="清空排单表"
        actions={
          <>
            <TextButton label="先导出 Excel" testId="bk-clear-xlsx" onTap={() => close('xlsx')} />
            <TextButton label="取消" testId="bk-clear-cancel" onTap={() => close()} />
            <TextButton label="继续" testId="bk-clear-next" onTap={() => close('next')} />
          </>
        }
      >
        清空后不能恢复：全部漫展、单子、支出、价位预设与参考图都会删除。
      </DialogFrame>
    ),
    { testId: 'bk-clear' },
  );
}

/**
 * Compares the trimmed text, so " 清空 " passes and "清 空" does not. Until it matches, the button
 * gets no `onTap` and is disabled by that.
 */
function TypeToClear({ close }: { close: (typed?: string) => void }) {
  const [text, setText] = useState('');
  const typed = text.trim();
  return (
    <DialogFrame
      title="再确认一次"
      actions={
        <>
          <TextButton label="取消" onTap={() => close()} />
          <TextButton
            label="清空排单表"
            tone="danger"
            testId="bk-clear-go"
            onTap={typed === word ? () => close(typed) : undefined}
          />
        </>
      }
    >
      <div class={css.typing}>
        <NoticeBanner message="请输入“清空”两个字，确认删除全部排单表数据。" />
        <AppTextInput
          value={text}
          onInput={setText}
          hint={word}
          label="确认"
          autofocus
          testId="bk-clear-word"
        />
      </div>
    </DialogFrame>
  );
}
