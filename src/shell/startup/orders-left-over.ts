import { useEffect } from 'preact/hooks';
import { type AppScope, useAppScope } from '../../app-scope.ts';
import { hasOrdersUnderWay } from '../../billing/payment/orders-under-way.ts';
import { whenIdle } from '../../platform/idle-time.ts';

/** Who has paid in an earlier run hears of it, wherever they are in this one. */
export function useOrdersLeftOver(): void {
  const app = useAppScope();
  const session = app.session.value;
  useEffect(() => {
    const isCurrent = () => app.session.peek() === session && !app.isGuest.peek();
    void followOrders(app, isCurrent);
  }, [app, session]);
}

/** Without any, the code that follows them is not loaded. */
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
