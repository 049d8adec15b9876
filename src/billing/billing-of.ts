import type { AppScope } from '../app-scope.ts';
import type { ApiClient } from '../net/api-client.ts';
import { BillingApi } from './billing-api.ts';
import { BillingDocuments } from './billing-documents.ts';
import { BillingMessage } from './billing-message.ts';
import { PaymentService } from './payment/payment-service.ts';
import { paymentSheets } from './payment/payment-sheets.tsx';
import { AutoRenewChange } from './plans/auto-renew-change.ts';
import { parseVipBarInfo } from './vip-bar.ts';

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

function createBilling(app: BillingApp) {
  const api = new BillingApi(app.api);
  const documents = new BillingDocuments(api, (error) =>
    app.handleApiErrorWithRecovery(error, { returnTo: '/billing' }),
  );
  // A membership may have begun or ended elsewhere: the rest of the app goes by the account.
  documents.reply.subscribe((overview) => {
    const account = app.billingAccount.peek();
    if (!overview || !account) return;
    if (overview.membership.isVip !== parseVipBarInfo(account, 0).isVip) void app.refreshBillingAccount();
  });
  const message = new BillingMessage(app.deps.lifecycle);
  const common = { app, api, documents, message };
  return {
    api,
    documents,
    message,
    payments: new PaymentService({ ...common, sheets: paymentSheets(documents, message) }),
    autoRenew: new AutoRenewChange(common),
  };
}

export type Billing = ReturnType<typeof createBilling>;

const known = new WeakMap<ApiClient, Billing>();

/** What all screens about money share, for as long as the session lasts: a payment outlives its screen. */
export function billingOf(app: BillingApp): Billing {
  const held = known.get(app.api);
  if (held) return held;
  const billing = createBilling(app);
  known.set(app.api, billing);
  const session = app.session.peek();
  const undo = app.session.subscribe((now) => {
    if (now === session) return;
    known.delete(app.api);
    for (const part of [billing.documents, billing.payments, billing.autoRenew]) part.close();
    queueMicrotask(undo);
  });
  return billing;
}
