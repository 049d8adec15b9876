/*
 * Renders the checkout for a membership: a way back to the comparison, the plans as tiles, and the
 * box that takes the payment. What is for sale comes from `overview`, while the choice lives in
 * `state`. A tap on a tile calls `choosePlan`, and `chosenPlan` then feeds both the highlighted
 * tile and the payment box, so the two cannot disagree about what is bought.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { LoadErrorView } from '../../ui/pages/load-failures.tsx';
import {
  BillingCard,
  BillingChoiceTiles,
  BillingRuleLines,
  BillingSectionTitle,
} from '../billing-pieces.tsx';
import type { BillingScreenState } from '../billing-screen-state.ts';
import type { BillingOverview, VipPlan } from '../overview.ts';
import css from './membership-checkout.module.css';
import { PaymentBox } from './payment-box.tsx';

/** The plans that are sold, and how to pay for one. */
export function MembershipCheckout({
  state,
  overview,
}: {
  state: BillingScreenState;
  overview: BillingOverview;
}) {
  const { documents, payments } = state.billing;
  // Until the contract has been asked for, nobody knows whether the user is already charged by
  // one, so no plan is offered here.
  if (!documents.wasContractAsked.value) return <LoadErrorView />;
  const { open, plans, title } = overview.vipCheckout;
  const chosen = state.chosenPlan.value;
  // The tiles hand back an id alone. Tiles and map are built from the same `plans`, so the `!` in
  // `contentOf` holds.
  const byId = new Map(plans.map((plan) => [plan.id, plan]));
  return (
    <>
      <Pressable class={css.back!} testId="billing-back" onTap={() => state.openCheckout(false)}>
        <PathIcon commands={icons.chevronLeft} size={18} />
        返回方案对比
      </Pressable>
      <BillingSectionTitle text={title} />
      <BillingCard>
        <h3 class={css.product}>Tavlo 高级会员</h3>
        <BillingChoiceTiles
          look="plans"
          keyPrefix="billing-plan"
          label="会员方案"
          options={plans.map(({ id, name }) => [id, name])}
          value={chosen?.id}
          onSelect={payments.busy.value ? undefined : (id) => state.choosePlan(id)}
          contentOf={(id) => <Plan plan={byId.get(id)!} isChosen={id === chosen?.id} />}
        />
      </BillingCard>
      <PaymentBox
        state={state}
        overview={overview}
        isOpen={open}
        item={chosen}
        onPay={chosen && (() => void state.buyPlan())}
      />
    </>
  );
}

function Plan({ plan: { name, price, rules, unit }, isChosen }: { plan: VipPlan; isChosen: boolean }) {
  return (
    <div>
      <div class={css.name}>{name}</div>
      <div class={css.price}>
        <b>{price}</b> {unit}
      </div>
      <BillingRuleLines rules={rules} emphasised={isChosen} />
    </div>
  );
}
