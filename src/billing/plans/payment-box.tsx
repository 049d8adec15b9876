/*
 * Draws the part of a purchase that memberships and credits have in common: payment methods, the
 * amount, the pay button, the terms and the outcome. The caller decides what is bought through
 * `item` and `onPay`, while the chosen method and the tick for the terms are kept in `state`. Taps
 * go to `state` and come back as new values, so nothing is stored here. While a payment is busy,
 * the methods cannot be changed and the button shows a spinner.
 */
import { useAppScope } from '../../app-scope.ts';
import { parseUrl } from '../../platform/parse-url.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { InlineLink } from '../../ui/inputs/inline-link.tsx';
import { RoundCheckBox } from '../../ui/inputs/switches.tsx';
import { NoticeBanner } from '../../ui/layers/messages.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { BillingChoiceTiles, BillingMessageBox } from '../billing-pieces.tsx';
import type { BillingScreenState } from '../billing-screen-state.ts';
import type { BillingOverview, PaymentMethodOption } from '../overview.ts';
import css from './payment-box.module.css';

interface PaymentBoxProps {
  readonly state: BillingScreenState;
  readonly overview: BillingOverview;
  /** Whether this is being sold just now. */
  readonly isOpen: boolean;
  /**
   * Undefined as long as nothing is chosen; the box then shows `nothing` in its place.
   */
  readonly item: { readonly label: string; readonly amount: string } | undefined;
  /**
   * Undefined when there is nothing to pay for. Even when given, it is passed to the button only
   * if `isOpen` is true.
   */
  readonly onPay: (() => void) | undefined;
}

/**
 * The pay button compares the amount with this same dash to leave it out of its text, so a change
 * here must be made there as well.
 */
const nothing = { label: '—', amount: '—' };

/** How it is paid, for how much, and under which rules. */
export function PaymentBox({ state, overview: { pay }, isOpen, item = nothing, onPay }: PaymentBoxProps) {
  const isBusy = state.billing.payments.busy.value;
  const usable = pay.methods.filter((method) => method.usable);
  // The remembered provider counts only while its method is usable. If `alipay` was chosen and its
  // method is no longer usable, this is undefined and no tile is marked as chosen.
  const provider = usable.find((method) => method.provider === state.provider.value)?.provider;
  // Holds the unusable methods too, because they are still drawn as tiles, merely switched off.
  const byProvider = new Map(pay.methods.map((method) => [method.provider, method]));
  return (
    <section class={css.box} data-testid="billing-paybox">
      <h3 class={css.title}>支付方式</h3>
      {pay.methods.length === 0 && <NoticeBanner message={pay.none_text} />}
      <BillingChoiceTiles
        look="methods"
        keyPrefix="billing-method"
        label="支付方式"
        options={pay.methods.map((method) => [method.provider, method.label])}
        value={provider}
        onSelect={isBusy ? undefined : (chosen) => state.chooseProvider(chosen)}
        isOff={(one) => !byProvider.get(one)!.usable}
        contentOf={(one) => <Method method={byProvider.get(one)!} />}
      />
      <p class={css.amountLine}>
        <span class={css.label} data-testid="billing-pay-label">
          {item.label}
        </span>
        <b class={css.amount} data-testid="billing-pay-amount">
          {item.amount}
        </b>
      </p>
      <Pressable class={css.pay!} busy={isBusy} testId="billing-pay" onTap={isOpen ? onPay : undefined}>
        {isBusy ? (
          <Spinner size={20} stroke={2} label="正在下单" />
        ) : isOpen ? (
          `确认支付${item.amount === '—' ? '' : ` ${item.amount}`}`
        ) : (
          pay.closed_text || '暂未开放'
        )}
      </Pressable>
      <Terms state={state} text={pay.agree_text} address={pay.agree_url} />
      <div class={css.outcome}>
        <BillingMessageBox message={state.billing.message} />
      </div>
      {isOpen && usable.some((method) => method.provider !== 'simulator') && (
        <div class={css.notice}>
          <NoticeBanner message={pay.h5_notice} />
        </div>
      )}
    </section>
  );
}

/**
 * A provider that is not listed gets no background from here and keeps what the stylesheet gives
 * the mark.
 */
const markColours = new Map([
  ['wechat', '#1aad19'],
  ['alipay', '#1677ff'],
]);

function Method({ method: { label, mark, note, provider } }: { method: PaymentMethodOption }) {
  return (
    <span>
      <span class={css.method}>
        <span class={css.mark} style={{ background: markColours.get(provider) }} aria-hidden="true">
          {mark}
        </span>
        <span class={css.methodTexts}>
          <b>{label}</b>
          <span class={css.note}>{note}</span>
        </span>
      </span>
    </span>
  );
}

/** The sentence that is agreed to. Its 《titles》 open the rules and leave the tick alone. */
function Terms({ state, text, address }: { state: BillingScreenState; text: string; address: string }) {
  const { api, openExternalUri } = useAppScope();
  // From the first opening mark to the last closing one, so several titles become a single link:
  // in `同意《A》和《B》` these are 2 and 8, and the link reads `《A》和《B》`.
  const from = text.indexOf('《');
  const to = text.lastIndexOf('》');
  // A mark that is absent gives -1. With either one lacking, or the two in the wrong order, the
  // sentence is shown whole and without a link.
  const hasLink = from >= 0 && from < to;
  // Does nothing if the address is empty, cannot be parsed, or has a scheme other than http and
  // https.
  const openTerms = () => {
    const url = address ? parseUrl(address, api.hosts.apiBaseUri) : null;
    if (url && /^https?:$/.test(url.protocol)) void openExternalUri(url);
  };
  const setAgreed = (isAgreed: boolean) => state.setAgreed(isAgreed);
  // A click on the sentence flips this value as the box does. Inside an `a` element, `closest`
  // finds that element and `??` skips the flip, so reading the rules does not count as agreeing.
  const agreed = state.agreed.value;
  return (
    <div class={css.terms} data-testid="billing-agree">
      <RoundCheckBox
        checked={agreed}
        onChange={setAgreed}
        label={text}
        size={18}
        testId="billing-agree-box"
      />
      {/* biome-ignore lint/a11y: the box itself is there for the keyboard and for screen readers. */}
      <div
        class={css.sentence}
        onClick={(event) => (event.target as Element).closest('a') ?? setAgreed(!agreed)}
      >
        {hasLink ? text.slice(0, from) : text}
        {hasLink && (
          <span data-testid="billing-agreement-link">
            <InlineLink class={css.link} onOpen={openTerms}>
              {text.slice(from, to + 1)}
            </InlineLink>
          </span>
        )}
        {hasLink && text.slice(to + 1)}
      </div>
    </div>
  );
}
