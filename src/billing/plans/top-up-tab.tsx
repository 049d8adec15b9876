/*
 * Sells credits: tiles for the tiers, what credits are used for, the rules, and the shared payment
 * box. A tap on a tile calls `chooseTier`, and `chosenTier` then supplies both the marked tile and
 * the item to pay for. Without tiers, a short text replaces the tiles while the rest stays in
 * place.
 */
import {
  BillingCard,
  BillingChoiceTiles,
  BillingRuleLines,
  BillingSectionTitle,
} from '../billing-pieces.tsx';
import type { BillingScreenState } from '../billing-screen-state.ts';
import type { BillingOverview, TopUpTier } from '../overview.ts';
import { PaymentBox } from './payment-box.tsx';
import css from './top-up-tab.module.css';

/** Credits for the app's AI, in the amounts that are sold. */
export function TopUpTab({ state, overview }: { state: BillingScreenState; overview: BillingOverview }) {
  const { open, rules, tiers, use_text: useText, use_title: useTitle } = overview.topup;
  // During a payment the tiles lose their handler, so the tier cannot be switched from here under
  // a running order.
  const isBusy = state.billing.payments.busy.value;
  // While this is undefined, `onPay` is undefined too and the payment box shows dashes.
  const chosen = state.chosenTier.value;
  // `minor` identifies a tier here and in the tiles, so it must differ between tiers: of two with
  // the same value, the map would keep the later.
  const byPrice = new Map(tiers.map((tier) => [tier.minor, tier]));
  return (
    <>
      <BillingSectionTitle text="积分充值" />
      {tiers.length > 0 ? (
        <BillingChoiceTiles
          look="tiers"
          keyPrefix="billing-tier"
          label="充值档位"
          options={tiers.map(({ label, minor }) => [minor, label])}
          value={chosen?.minor}
          onSelect={isBusy ? undefined : (minor) => state.chooseTier(minor)}
          contentOf={(minor) => <Tier tier={byPrice.get(minor)!} />}
        />
      ) : (
        <p class={css.none}>充值档位待配置</p>
      )}
      <div class={css.uses}>
        <BillingCard>
          <h3 class={css.useTitle}>{useTitle}</h3>
          <p class={css.useText}>{useText}</p>
        </BillingCard>
      </div>
      <div class={css.rules}>
        <BillingRuleLines rules={rules} emphasised small />
      </div>
      <PaymentBox
        state={state}
        overview={overview}
        isOpen={open}
        item={chosen}
        onPay={chosen && (() => void state.buyCredits())}
      />
    </>
  );
}

function Tier({ tier: { credits_text: credits, price } }: { tier: TopUpTier }) {
  return (
    <div>
      <div class={css.credits}>{credits}</div>
      <div class={css.unit}>积分</div>
      <div class={css.price}>{price}</div>
    </div>
  );
}
