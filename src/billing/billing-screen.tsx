import { useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../app-scope.ts';
import { useLoadedState } from '../state/use-screen-state.ts';
import { ChoiceGroup } from '../ui/inputs/choices.tsx';
import { useIsInFront, usePageTitleId } from '../ui/layers/layers.tsx';
import { LoadErrorView } from '../ui/pages/load-failures.tsx';
import { ScrollArea } from '../ui/pages/scroll-area.tsx';
import { useChangeUnderFinger } from '../ui/touch/ignore-taps.ts';
import { AccountTab } from './account/account-tab.tsx';
import { billingOf } from './billing-of.ts';
import { BillingMessageBox, BillingNoticeCard } from './billing-pieces.tsx';
import css from './billing-screen.module.css';
import { BillingScreenState, billingTabForPath, billingTabs } from './billing-screen-state.ts';
import type { BillingOverview } from './overview.ts';
import { MembershipCheckout } from './plans/membership-checkout.tsx';
import { MembershipTab } from './plans/membership-tab.tsx';
import { TopUpTab } from './plans/top-up-tab.tsx';
import { BillingRecordsView } from './records/records-view.tsx';

interface BillingScreenProps {
  /** Decides which tab shows first. */
  readonly path: string;
  /** Straight to the plans and how to pay for them. */
  readonly opensCheckout: boolean;
}

/** Membership, credits, and what was paid for them. */
export function BillingScreen(props: BillingScreenProps) {
  // A guest may sign in while this screen is open. The key then replaces it by one for the new user.
  return <OwnBilling key={useAppScope().session.value} {...props} />;
}

function OwnBilling({ path, opensCheckout }: BillingScreenProps) {
  const app = useAppScope();
  const state = useLoadedState(
    () => new BillingScreenState(billingOf(app), { tab: billingTabForPath(path), opensCheckout }),
  );
  const { documents, message } = state.billing;
  const isInFront = useIsInFront();
  useEffect(() => (isInFront ? message.addPlace() : undefined), [isInFront, message]);
  useRefreshOnReturn(isInFront, () => void documents.refresh());
  const overview = documents.reply.value;
  const scroller = useRef<HTMLDivElement>(null);
  const tabs = useRef<HTMLDivElement>(null);
  const content = `${state.tab.value} ${state.isCheckoutOpen.value}`;
  useChangeUnderFinger(content);
  // The content of another tab shows from its top.
  useLayoutEffect(() => {
    scroller.current!.scrollTop = Math.min(scroller.current!.scrollTop, tabs.current!.offsetTop);
    // With large text the tabs don't fit side by side.
    tabs.current!.querySelector('[aria-checked=true]')?.scrollIntoView({ block: 'nearest' });
  }, [content]);
  return (
    <ScrollArea
      class={css.list}
      scrollerRef={scroller}
      onRefresh={() => state.refresh()}
      testId="billing-list"
    >
      <h1 class={css.title} id={usePageTitleId()}>
        会员与积分
      </h1>
      <div ref={tabs}>
        <ChoiceGroup
          options={billingTabs}
          value={state.tab.value}
          onSelect={(tab) => state.selectTab(tab)}
          keyPrefix="billing-tab"
          label="会员与积分"
          leadsOn
          class={css.tabs}
          choiceClass={css.tab}
        />
      </div>
      {overview?.notice && <BillingNoticeCard text={overview.notice} />}
      <BillingMessageBox message={message} isElsewhere={state.isAtPayment.value} />
      {overview ? (
        <TabContent state={state} overview={overview} />
      ) : (
        <LoadErrorView
          message={documents.loadError.value}
          onRetry={() => void state.load()}
          retryTestId="billing-retry"
        />
      )}
    </ScrollArea>
  );
}

/** Something may have been paid, spent, cancelled or charged while the user was elsewhere, in the app or out of it. */
function useRefreshOnReturn(isInFront: boolean, refresh: () => void): void {
  const { lifecycle } = useAppScope().deps;
  const latest = useRef(refresh);
  latest.current = refresh;
  const wasInFront = useRef(isInFront);
  useEffect(() => {
    if (isInFront && !wasInFront.current) latest.current();
    wasInFront.current = isInFront;
    if (!isInFront) return;
    const undo = [lifecycle.onResumed(() => latest.current()), lifecycle.onFocused(() => latest.current())];
    return () => {
      for (const stop of undo) stop();
    };
  }, [lifecycle, isInFront]);
}

function TabContent({ state, overview }: { state: BillingScreenState; overview: BillingOverview }) {
  switch (state.tab.value) {
    case 'account':
      return <AccountTab state={state} overview={overview} />;
    case 'vip':
      return state.isCheckoutOpen.value ? (
        <MembershipCheckout state={state} overview={overview} />
      ) : (
        <MembershipTab state={state} overview={overview} />
      );
    case 'topup':
      return <TopUpTab state={state} overview={overview} />;
    case 'history': {
      // A purchase or a refund adds records: another key makes the list load again.
      const { credits, membership } = overview;
      const key = `history-${credits.available}-${membership.remainingDays}`;
      return <BillingRecordsView key={key} screen={state} overview={overview} />;
    }
  }
}
