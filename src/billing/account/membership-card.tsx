/*
 * Shows the present plan with its title, benefits and one action, all from the `membership` part
 * of the overview. `isVip` decides both the look of the card and whether `Validity` adds the end
 * date and the days left. The action's label comes with the data, while what a tap does is up to
 * the parent through `onAction`.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { formatTimestamp } from '../formats.ts';
import type { BillingOverview } from '../overview.ts';
import css from './membership-card.module.css';

interface MembershipCardProps {
  readonly overview: BillingOverview;
  readonly onAction: () => void;
}

/** The plan that the user has, and until when. */
export function MembershipCard({ overview: { membership }, onAction }: MembershipCardProps) {
  // Benefits serve as their own list keys, so they must be distinct. An empty list leaves out the
  // whole `ul`, and an empty note its `span`.
  const { action, action_note: note, benefits, isVip, subtitle, title } = membership;
  return (
    <section class={`${css.card} ${isVip ? css.member : ''}`} data-testid="billing-vipcard">
      <span class={css.watermark} aria-hidden="true">
        Tavlo
      </span>
      <span class={css.current}>当前方案</span>
      <h2 class={css.title} data-testid="billing-member-title">
        {title}
      </h2>
      {isVip && <Validity membership={membership} />}
      <p class={css.subtitle}>{subtitle}</p>
      {benefits.length > 0 && (
        <ul class={css.benefits}>
          {benefits.map((benefit) => (
            <li key={benefit} class={css.benefit}>
              <PathIcon commands={icons.check} size={15} strokeWidth={2.4} />
              <span>{benefit}</span>
            </li>
          ))}
        </ul>
      )}
      <div class={css.actions}>
        <Pressable class={css.action!} testId="billing-member-action" onTap={onAction}>
          {action}
        </Pressable>
        {note && <span class={css.note}>{note}</span>}
      </div>
    </section>
  );
}

/**
 * Rendered for members only, so the end date and the remaining days never appear for a user
 * without a membership. An empty plan label drops its separator as well, and the line then starts
 * with the date. The reminder depends on `renewalDue` alone, not on whether its text is filled.
 */
function Validity({ membership }: { membership: BillingOverview['membership'] }) {
  const { expires, plan_label: plan, remainingDays, renewalDue, renewal_due_text: reminder } = membership;
  return (
    <>
      <p class={css.validity} data-testid="billing-member-meta">
        {plan && `${plan} · `}有效期至 {formatTimestamp(expires, true)} · 剩余 <b>{remainingDays}</b> 天
      </p>
      {renewalDue && <p class={css.reminder}>{reminder}</p>}
    </>
  );
}
