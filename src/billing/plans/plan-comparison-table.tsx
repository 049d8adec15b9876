/*
 * Lays out the free plan and the membership as two columns of one table, with prices and buttons
 * in the head and one feature per line below. It holds no state and makes no decisions: `onOpen`
 * and `onRenew` say by their presence which actions exist, and `children` lets the caller put more
 * under the head of the membership.
 */
import type { ComponentChildren } from 'preact';
import { BlockButton } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import type { PlanColumn, PlanFeatureRow } from '../overview.ts';
import css from './plan-comparison-table.module.css';

const petals = [
  'p:M12 12c0-3 1.5-6 0-8-1.5 2 0 5 0 8Zm0 0c3 0 6 1.5 8 0-2-1.5-5 0-8 0Zm0 0c0 3-1.5 6 0 8 1.5-2 0-5 0-8Zm0 0c-3 0-6-1.5-8 0 2 1.5 5 0 8 0Z',
];

/**
 * Stands before a feature whose row has `no` set; the other rows get a check mark.
 */
const cross = ['p:M7 7l10 10M17 7 7 17'];

interface ComparisonProps {
  readonly free: PlanColumn;
  readonly vip: PlanColumn;
  /**
   * When empty, its paragraph is left out altogether.
   */
  readonly statusText: string;
  /** The text of the membership's button while it is disabled. */
  readonly vipButtonText: string | undefined;
  /** Under the head of the membership. */
  readonly children: ComponentChildren;
  /**
   * Without it, an inactive label takes the place of the button.
   */
  readonly onOpen: (() => void) | undefined;
  /**
   * Without it, the renew button is not drawn at all, and nothing stands in for it.
   */
  readonly onRenew: (() => void) | undefined;
}

/** What everybody has beside what members have, line by line. */
export function PlanComparisonTable(props: ComparisonProps) {
  const { children, free, onOpen, onRenew, statusText, vip, vipButtonText } = props;
  // Rows are paired by position, so both lists must name their features in the same order. The
  // shorter list sets the length: with 5 free rows and 4 of the membership, `slice` keeps 4 and
  // the fifth is not shown; with 3 and 4 there are 3 lines. That also makes the `!` hold.
  const lines = free.rows.slice(0, vip.rows.length).map((row, index) => [row, vip.rows[index]!] as const);
  return (
    <div class={css.panels}>
      <table class={css.table} data-testid="billing-compare">
        <thead>
          <tr>
            <th scope="col" class={css.head}>
              <PlanHead plan={free} />
              <InactiveButton label={free.button} />
            </th>
            <td class={css.gap} />
            <th scope="col" class={`${css.head} ${css.vip}`}>
              <PlanHead plan={vip} />
              {onOpen ? (
                <BlockButton label={vip.button} testId="billing-open" onTap={onOpen} />
              ) : (
                <InactiveButton label={vipButtonText ?? vip.button} />
              )}
              {statusText && (
                <p class={css.status} data-testid="billing-vip-meta">
                  {statusText}
                </p>
              )}
              {children}
              {onRenew && (
                <div class={css.renew}>
                  <BlockButton label={vip.renew_button} testId="billing-renew" onTap={onRenew} />
                </div>
              )}
            </th>
          </tr>
        </thead>
        <tbody>
          {lines.map(([ofFree, ofVip], index) => (
            <tr key={index} class={css.line}>
              <FeatureCell row={ofFree} />
              <td class={css.gap} />
              <FeatureCell row={ofVip} isVip />
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  );
}

/**
 * A plan with an empty price shows its `unit` alone, without the space that would separate the
 * two.
 */
function PlanHead({ plan: { price, title, unit } }: { plan: PlanColumn }) {
  return (
    <>
      <PathIcon commands={petals} size={28} />
      <span class={css.title}>{title}</span>
      <span class={css.price}>
        {price && <b>{price}</b>}
        {price && ' '}
        {unit}
      </span>
    </>
  );
}

/**
 * A plain span rather than a disabled button, so it takes no focus and has nothing to tap.
 */
const InactiveButton = ({ label }: { label: string }) => <span class={css.inactive}>{label}</span>;

function FeatureCell({ row, isVip }: { row: PlanFeatureRow; isVip?: boolean }) {
  // Flags that are not set leave falsy entries, which are filtered out before joining, so that no
  // `false` or `undefined` ends up among the class names.
  const looks = [css.feature, isVip && css.vip, row.no && css.no, row.more && css.more];
  return (
    <td class={looks.filter(Boolean).join(' ')}>
      <span class={css.mark}>
        <PathIcon commands={row.no ? cross : icons.check} size={13} strokeWidth={2} />
      </span>
      {row.label && <span class={css.label}>{row.label}</span>}
      <span class={css.value}>{row.value}</span>
    </td>
  );
}
