/*
 * Shows the two plans side by side, with the user's own status and the actions open to them. The
 * decisions come ready-made from `state.offer`; this code turns them into handlers, and a handler
 * left undefined is how the table learns that an action is not available. An active contract adds
 * a panel for ending it, and a contract that could not be loaded adds a notice with a link to the
 * web page instead.
 */
import { useAppScope } from '../../app-scope.ts';
import { TextLinkButton } from '../../ui/inputs/buttons.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import { formatCentsAsYuan } from '../../values/money.ts';
import type { AutoRenewContract } from '../auto-renew-contract.ts';
import { BillingSectionTitle } from '../billing-pieces.tsx';
import type { BillingScreenState } from '../billing-screen-state.ts';
import type { BillingOverview } from '../overview.ts';
import type { AutoRenewChange } from './auto-renew-change.ts';
import css from './membership-tab.module.css';
import { PlanComparisonTable } from './plan-comparison-table.tsx';

/** What a membership gives, and how the user's own one goes on. */
export function MembershipTab({ state, overview }: { state: BillingScreenState; overview: BillingOverview }) {
  const app = useAppScope();
  const { autoRenew, documents } = state.billing;
  const offer = state.offer.value;
  // Before the contract is known, nobody can say whether buying would pay twice.
  if (!offer || !documents.wasContractAsked.value) return <LoadErrorView />;
  // May be undefined even after it was asked for, which is the case behind `isManagedOnWeb`; hence
  // the check before the panel.
  const contract = documents.contract.value;
  const { compare, contactText, membership } = overview;
  // Opening and renewing lead to the same checkout. They differ in the button that starts them and
  // in the condition from `offer`.
  const open = () => state.openCheckout(true);
  return (
    <>
      {offer.isManagedOnWeb && (
        <div class={css.onWeb}>
          <NoticeBanner message={membership.autoRenewText} />
          <TextLinkButton
            label="在网页管理连续包月"
            testId="billing-auto-web"
            onTap={() => app.openPath(overview.autoRenewPath)}
          />
        </div>
      )}
      <BillingSectionTitle text="选择方案" />
      <PlanComparisonTable
        free={compare.free}
        vip={compare.vip}
        statusText={offer.statusText}
        vipButtonText={offer.buttonText}
        onOpen={offer.canOpen ? open : undefined}
        onRenew={offer.canRenew ? open : undefined}
      >
        {contract?.isActive && <AutoRenewPanel contract={contract} change={autoRenew} />}
      </PlanComparisonTable>
      {contactText && <p class={css.contact}>{contactText}</p>}
    </>
  );
}

/**
 * Offers the ways to end an active contract. Cancelling is there in each case, a refund when
 * `canRefund` allows it. After a price change, `amount` is shown as the new price, not as what
 * this contract was signed for.
 */
function AutoRenewPanel({ contract, change }: { contract: AutoRenewContract; change: AutoRenewChange }) {
  const { amount, canRefund, priceChanged } = contract;
  // Gives the tap handler for one way of ending. While a change is busy both links get undefined,
  // so neither can start a second request on top of the first.
  const end = (way: 'cancel' | 'refund') => (change.busy.value ? undefined : () => void change.end(way));
  return (
    <div class={css.contract} data-testid="billing-auto-state">
      {priceChanged && (
        <p class={css.price}>
          连续包月价格已调整为 ¥{formatCentsAsYuan(amount)} /
          月。你当前协议按原价签订，本期后不会再扣费；愿意继续请取消后按新价格重新开通。
        </p>
      )}
      <p class={css.ways}>
        <TextLinkButton
          label="取消自动续费"
          size={12}
          weight={800}
          testId="billing-auto-cancel"
          onTap={end('cancel')}
        />
        {canRefund && (
          <>
            {' · '}
            <TextLinkButton
              label="7 天内未使用，申请退款并取消"
              size={12}
              weight={800}
              testId="billing-auto-refund"
              onTap={end('refund')}
            />
          </>
        )}
      </p>
    </div>
  );
}
