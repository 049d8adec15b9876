/*
 * Draws what the user sees while an order is being paid: a waiting sheet, a choice of results for
 * a test order and a question about a changed price. The payment service decides when each one
 * shows and acts on the answer. The waiting sheet also talks back: its buttons call the service,
 * and its look follows the service's signals.
 */
import { useState } from 'preact/hooks';
import { FilledButton, OutlinedButton } from '../../ui/inputs/buttons.tsx';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { useLayerTitleId } from '../../ui/layers/layers.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { formatCentsAsYuan } from '../../values/money.ts';
import type { BillingDocuments } from '../billing-documents.ts';
import type { BillingMessage } from '../billing-message.ts';
import { BillingMessageBox } from '../billing-pieces.tsx';
import type { PaymentService, PaymentSheets } from './payment-service.ts';
import css from './payment-sheets.module.css';

/** The sheets and the dialog that show while the user pays. */
export const paymentSheets = (documents: BillingDocuments, message: BillingMessage): PaymentSheets => ({
  showWaiting(payments) {
    let isOver = false;
    // Until the sheet is drawn there is nothing to close, so an early call only leaves a mark for
    // the builder below.
    let close = () => {
      isOver = true;
    };
    // Read once, without subscribing. With no document loaded it is empty, and the panel leaves
    // the banner out.
    const notice = documents.reply.peek()?.pay.h5_notice ?? '';
    void showStyledBottomSheet(
      (closeSheet) => {
        close = closeSheet;
        // The result may come before the sheet has been drawn.
        if (isOver) queueMicrotask(closeSheet);
        return <PaymentPendingPanel notice={notice} payments={payments} message={message} />;
      },
      { testId: 'billing-pending' },
    );
    // Looks up `close` when called: handing out `close` itself would fix the first function, which
    // can't close a drawn sheet.
    return () => close();
  },
  chooseTestResult: () =>
    showStyledBottomSheet<string>((close) => <TestPaymentResultPicker onChoose={close} />, {
      testId: 'billing-simulate',
    }),
  // `amount` is in fen, so 2500 asks about 25 yuan. On a no, the service drops the order and loads
  // the documents again.
  acceptsPrice: (amount) =>
    showConfirmDialog({
      title: '价格有变化',
      message: `现在的价格是 ¥${formatCentsAsYuan(amount)}，要按这个价格付款吗？`,
      confirmLabel: '继续付款',
      confirmTestId: 'billing-price-ok',
    }),
});

interface PendingProps {
  readonly notice: string;
  readonly payments: PaymentService;
  readonly message: BillingMessage;
}

function PaymentPendingPanel({ notice, payments, message }: PendingProps) {
  const [isAsking, setAsking] = useState(false);
  // `isAsking` covers this tap alone, while `isChecking` also covers checks begun when the user
  // returns. A tap during such a check joins it.
  const confirm = () => {
    setAsking(true);
    void payments.confirmPaid().finally(() => setAsking(false));
  };
  const isChecking = payments.isChecking.value;
  // What the user has to do next stands out.
  const [PaidButton, PageButton] = payments.isPageOpen.value
    ? [FilledButton, OutlinedButton]
    : [OutlinedButton, FilledButton];
  // The status paragraph stays in place even when empty, since screen readers announce changes to
  // a live region more reliably than a new one.
  return (
    <div class={css.panel}>
      <h2 class={css.title} id={useLayerTitleId()}>
        正在等待付款结果
      </h2>
      {notice && <NoticeBanner message={notice} />}
      <div class={css.result}>
        <p class={css.checking} role="status">
          {isChecking && '正在确认付款结果…'}
        </p>
        {!isChecking && <BillingMessageBox message={message} />}
      </div>
      <PaidButton label="我已付款" busy={isAsking} testId="billing-pay-sync" onTap={confirm} />
      <PageButton label="打开支付页面" testId="billing-pay-open" onTap={() => void payments.openPayPage()} />
      <OutlinedButton label="换一种方式" testId="billing-pay-cancel" onTap={() => void payments.giveUp()} />
    </div>
  );
}

/**
 * The first of each pair is sent to the service as it stands. Only `PAID` is then told as a
 * payment; the others just close the order.
 */
const testResults = [
  ['PAID', '付款成功'],
  ['FAILED', '失败'],
  ['CANCELLED', '取消'],
  ['EXPIRED', '超时'],
] as const;

function TestPaymentResultPicker({ onChoose }: { onChoose: (state: string) => void }) {
  return (
    <div class={css.panel}>
      <h2 class={css.question} id={useLayerTitleId()}>
        测试订单已创建，请选择模拟结果：
      </h2>
      {testResults.map(([state, label]) => (
        <OutlinedButton
          key={state}
          label={label}
          testId={`billing-simulate-${state}`}
          onTap={() => onChoose(state)}
        />
      ))}
    </div>
  );
}
