import type { AppScope } from '../app-scope.ts';
import { perUser } from '../state/per-session.ts';
import { BillingApi } from './billing-api.ts';
import { BillingDocuments } from './billing-documents.ts';
import { BillingMessage } from './billing-message.ts';
import { isMember } from './is-member.ts';
import { PaymentService } from './payment/payment-service.ts';
import { paymentSheets } from './payment/payment-sheets.tsx';
import { AutoRenewChange } from './plans/auto-renew-change.ts';

export type BillingApp = Pick<
  AppScope,
  | 'account'
  | 'api'
  | 'billingAccount'
  | 'deps'
  | 'handleApiErrorWithRecovery'
  | 'openExternalUri'
  | 'refreshBillingAccount'
  | 'session'
>;

/** What all screens about money share: a payment outlives its screen. */
export const billingOf = perUser((app: BillingApp, register) => {
  const api = new BillingApi(app.api);
  const documents = new BillingDocuments(api, (error) =>
    app.handleApiErrorWithRecovery(error, { returnTo: '/billing' }),
  );
  // A membership may have begun or ended elsewhere. The rest of the app reads it from `billingAccount`, which
  // then has to load again.
  documents.reply.subscribe((overview) => {
    const account = app.billingAccount.peek();
    if (!overview || !account) return;
    if (overview.membership.isVip !== isMember(account)) void app.refreshBillingAccount();
  });
  const message = new BillingMessage(app.deps.lifecycle);
  const common = { app, api, documents, message };
  const payments = new PaymentService({ ...common, sheets: paymentSheets(documents, message) });
  const autoRenew = new AutoRenewChange(common);
  for (const part of [documents, payments, autoRenew]) register(() => part.close());
  return { api, documents, message, payments, autoRenew };
});

export type Billing = ReturnType<typeof billingOf>;
