/*
 * Shows sums held in cents as tiles of yuan text, in the order of the table below.
 */
import { formatCentsAsYuan } from '../../values/money.ts';
import css from './amounts.module.css';
import type { MoneySums } from './ledger-money.ts';

const tiles = [
  ['income', '收入'],
  ['received', '已收'],
  ['pending', '待收'],
  ['expense', '支出'],
  ['net', '结余'],
] as const;

/** "¥1200" or "-¥35.50". */
export function amountText(cents: number): string {
  // The sign is set apart so that it stands before the currency mark: -3550 gives "-¥35.50", not
  // "¥-35.50".
  return `${cents < 0 ? '-' : ''}¥${formatCentsAsYuan(Math.abs(cents))}`;
}

/** The five sums of the ledger, of an event or of a month. */
export function AmountTiles({ amounts }: { amounts: MoneySums }) {
  return (
    <dl class={css.tiles}>
      {tiles.map(([key, label]) => {
        // The stylesheet gets the text's length as well, 5 for "¥1200".
        const text = amountText(amounts[key]);
        return (
          <div key={key} class={`${css.tile} ${css[key]}`} data-testid={`bk-money-${key}`}>
            <dd style={{ '--length': text.length }}>{text}</dd>
            <dt>{label}</dt>
          </div>
        );
      })}
    </dl>
  );
}
