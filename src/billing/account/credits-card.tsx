/*
 * Shows the credits that can be spent, those that are frozen, and what credits are good for, with
 * a button that hands the tap to `onTopUp`. It only displays what it is given and loads nothing.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type IconCommands, PathIcon } from '../../ui/look/icons.tsx';
import type { BillingOverview } from '../overview.ts';
import css from './credits-card.module.css';

const coin: IconCommands = [
  'c:12,12,9',
  'p:M15 9.5c-.6-1-1.7-1.5-3-1.5-1.7 0-3 .9-3 2s1.3 1.7 3 2 3 .9 3 2-1.3 2-3 2c-1.3 0-2.4-.5-3-1.5M12 6v12',
];

interface CreditsCardProps {
  readonly credits: BillingOverview['credits'];
  readonly onTopUp: () => void;
}

/**
 * With `frozen` at 0 the line about frozen credits is left out entirely. Each text in `uses` is
 * also its list key, so the texts have to differ from one another.
 */
export function CreditsCard({ credits: { available, frozen, uses }, onTopUp }: CreditsCardProps) {
  return (
    <section class={css.card}>
      <h2 class={css.head}>
        <PathIcon commands={coin} size={18} colour="var(--ink)" />
        积分
      </h2>
      <p class={css.balance}>
        <span class={css.number} data-testid="billing-credits">
          {available}
        </span>
        积分
      </p>
      {frozen > 0 && <p class={css.frozen}>冻结中 {frozen}</p>}
      <ul class={css.uses}>
        {uses.map((use) => (
          <li key={use}>{use}</li>
        ))}
      </ul>
      <Pressable class={css.topUp!} testId="billing-credit-topup" onTap={onTopUp}>
        充值积分
      </Pressable>
    </section>
  );
}
