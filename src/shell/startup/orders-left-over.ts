import { useEffect } from 'preact/hooks';
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { hasOrdersUnderWay } from '../../billing/payment/orders-under-way.ts';
import { whenIdle } from '../../platform/idle-time.ts';

/** Tells users of payments made in an earlier run of the app, on whatever screen they are. */
export function useOrdersLeftOver(): void {
  const app = useAppScope();
  const session = app.session.value;
  useEffect(() => {
    const isCurrent = () => app.session.peek() === session && !app.isGuest.peek();
    void followOrders(app, isCurrent);
  }, [app, session]);
}

/** Loads the code for payments only if there are such orders. */
async function followOrders(app: AppScope, isCurrent: () => boolean): Promise<void> {
  if (!(await app.api.turn.coming) || !isCurrent() || !(await hasOrdersUnderWay(app))) return;
  await whenIdle();
  const code = await import('../../billing/billing-of.ts').catch(() => undefined);
  if (!isCurrent()) return;
  if (code) await code.billingOf(app).payments.checkEarlier();
  else {
    const undo = app.deps.network.onBack(() => {
      undo();
      void followOrders(app, isCurrent);
    });
  }
}
